import "./ui/kit/tokens.css";
import "./ui/kit/base.css";
import type { ReactNode } from "react";
import { createRoot } from "react-dom/client";
import type { Host } from "../shared/channels.ts";
import { keyOf } from "./app/model/keys.ts";
import { newTurn } from "./app/model/live.ts";
import { installFollow } from "./app/page/follow.ts";
import { kept } from "./app/page/kept.ts";
import { createStore, setStore } from "./app/store/store.ts";
import { App } from "./ui/app/App.tsx";
import { Guard } from "./ui/app/Guard.tsx";
import { pageOf } from "./ui/app/page.ts";
import { Solo } from "./ui/app/Solo.tsx";
import { useDevice } from "./ui/entry/device.ts";
import { installBeat } from "./ui/kit/beat.ts";
import { initials } from "./ui/kit/initials.ts";
import { PageOf } from "./ui/kit/page.ts";
import { Me } from "./ui/kit/Stack.tsx";
import { installCopying } from "./ui/message/copying.ts";

declare global {
  /** What the shell hands its windows. */
  var halvex: Host | undefined;
}

const query = new URLSearchParams(location.search);
const scene = query.get("demo");
const quick = query.get("quick") === "1";
const solo = query.get("solo");

const host = (!scene && globalThis.halvex) || (await import("./demo/host.ts")).demoHost(scene || "chat");
await kept.ready;
const store = createStore({ host, quiet: quick || !!solo });
setStore(store);
installFollow();
installBeat();
installCopying();

const watched = query.get("watch");
if (scene && watched) setTimeout(showAtWork, 800, watched, query.get("watchState") === "busy");

function showAtWork(bot: string, busy: boolean): void {
  const key = keyOf(bot);
  const now = Date.now();
  if (busy) store.patch({ live: { [key]: { ...newTurn(key, now), seed: 0, status: "导出订单" } } });
  store.watch(bot);
}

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

// Where no Bots are known, only the link tells whether this is the first start.
if (store.snapshot().bots.length === 0) await host.state().catch(() => {});

const page = pageOf(store);

/** What every window page hands to its parts. */
const Page = ({ children }: { children: ReactNode }) => (
  <PageOf value={page}>
    <Me value={initials(useDevice())}>
      <Guard title="窗口没能显示出来" action="重新载入" onAgain={() => location.reload()}>
        {children}
      </Guard>
    </Me>
  </PageOf>
);

createRoot(document.getElementById("root")!).render(<Page>{await rootOf()}</Page>);
