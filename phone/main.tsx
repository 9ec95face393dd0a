import "../src/renderer/ui/kit/tokens.css";
import "../src/renderer/ui/kit/base.css";
import "./phone.css";
import type { Host } from "../src/shared/channels.ts";
import { isNative, withNativeChrome } from "./native.ts";
import { ownHost } from "./own-host.ts";
import { startPhone } from "./start.tsx";

declare global {
  /** What a shell hands its windows. */
  var halvex: Host | undefined;
}

const query = new URLSearchParams(location.search);
const scene = query.get("demo");
/** In a plain browser the page shows itself on simulated data, unless it is asked to join a gateway. */
const joins = scene === null && (isNative() || query.has("web"));

/** Awaited by nothing: the demo's files need this one to have been read to its end. */
async function start(): Promise<void> {
  const given = scene === null ? globalThis.halvex : undefined;
  await startPhone(withNativeChrome(given ?? (joins ? ownHost() : await demo())));
}

const demo = async () => (await import("./demo.ts")).phoneDemo(scene || "chat");

void start();
