import "../src/renderer/ui/kit/tokens.css";
import "../src/renderer/ui/kit/base.css";
import "./phone.css";
import { isNative, withNativeChrome } from "./native.ts";
import { ownHost } from "./own-host.ts";
import { startPhone } from "./start.tsx";

const query = new URLSearchParams(location.search);
const scene = query.get("demo");
/** In a plain browser the page shows itself on simulated data, unless it is asked to join a gateway. */
const joins = scene === null && (isNative() || query.has("web"));

/** Awaited by nothing: the demo's files need this one to have been read to its end. */
async function start(): Promise<void> {
  const host = joins ? ownHost() : (await import("../src/renderer/demo/host.ts")).demoHost(scene ?? "chat");
  await startPhone(withNativeChrome(host));
}

void start();
