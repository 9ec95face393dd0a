/*
 * Starts a window from its query: it takes the host from the shell or loads the simulated one,
 * passes opened links on, starts the page and draws the root that the query asks for. The demo and
 * the rarer roots are imported only when needed.
 */
import "./ui/kit/tokens.css";
import "./ui/kit/base.css";
import type { ReactNode } from "react";
import type { Host } from "../shared/channels.ts";
import { newTurn } from "./app/model/live.ts";
import { keyOf } from "./app/model/session-keys.ts";
import { arrive } from "./app/route.ts";
import type { Whole } from "./app/store/concerns.ts";
import { App } from "./ui/app/App.tsx";
import { Solo } from "./ui/app/Solo.tsx";
import { startPage } from "./ui/app/start.tsx";
import { playMac } from "./ui/kit/mac.ts";
import { unasked } from "./ui/kit/unasked.ts";

/**
 * It has to be `var`: only that makes it a property of globalThis for the types.
 */
declare global {
  /** What the shell hands its windows. */
  var halvex: Host | undefined;
}

const query = new URLSearchParams(location.search);
const scene = query.get("demo");
const quick = query.get("quick") === "1";
const solo = query.get("solo");

/** Awaited by nothing: the files that come now need this one to have been read to its end. */
async function start(): Promise<void> {
  // A scene in the query wins over the shell's host; with neither, the demo steps in.
  const host = (!scene && globalThis.halvex) || (await demo());
  // Set by a "host.unasked" event and used up by the next link, so it marks one link only.
  let stray = false;
  host.onEvent(({ event }) => {
    stray ||= event === "host.unasked";
  });
  host.onOpen((link) => {
    if (stray) unasked(() => arrive(link));
    else arrive(link);
    stray = false;
  });
  const { store, draw } = await startPage(host, { quiet: quick || !!solo, shows: !quick });
  const watched = query.get("watch");
  if (scene && watched) setTimeout(showAtWork, 800, store, watched, query.get("watchState") === "busy");
  draw(await rootOf());
}

async function demo(): Promise<Host> {
  playMac();
  return (await import("./demo/host.ts")).demoHost(scene || "chat");
}

function showAtWork(store: Whole, bot: string, busy: boolean): void {
  const key = keyOf(bot);
  const now = Date.now();
  if (busy) store.patch({ live: { [key]: { ...newTurn(key, now), seed: 0, status: "导出订单" } } });
  store.watch(bot);
}

/**
 * The first match wins: the avatars, then the quick chat, then a single Bot's window, then the
 * whole app.
 */
async function rootOf(): Promise<ReactNode> {
  if (scene === "avatars") {
    const { AvatarLab } = await import("./ui/kit/AvatarLab.tsx");
    return <AvatarLab />;
  }
  if (quick) {
    const { QuickChat } = await import("./ui/quick/QuickChat.tsx");
    return <QuickChat />;
  }
  return solo ? <Solo id={solo} /> : <App />;
}

void start();
