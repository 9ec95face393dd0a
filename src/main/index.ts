import { asked, desktop, first } from "./begin.ts";

if (first && !asked) desktop.warm();
// Awaited, for the desktop becomes ready only when this file has run to its end.
await import("./shell.ts");
