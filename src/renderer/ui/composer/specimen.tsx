import { useState } from "react";
import { createRoot } from "react-dom/client";
import "../kit/tokens.css";
import "../kit/base.css";
import { rosterOf } from "../../app/model/bots.ts";
import { createStore, setStore, useStore } from "../../app/store/store.ts";
import { demoHost } from "../../demo/host.ts";
import { pageOf } from "../app/page-of-store.ts";
import type { SlashCommand } from "../editor/Buttons.tsx";
import { PageOf } from "../kit/page.ts";
import { toneStyle } from "../message/tone.ts";
import { Composer } from "./Composer.tsx";

// The composer alone, on the simulated world.
const query = new URLSearchParams(location.search);
document.documentElement.dataset.theme = query.get("theme") ?? "system";

// A host of its own, whose members may be exchanged while the composer is shown.
const store = createStore({ host: { ...demoHost(query.get("demo") ?? "chat") } });
setStore(store);
store.send = async (chat, typed, { attachments = [], coming } = {}) => {
  const { text = typed } = (await coming) ?? {};
  page.sent.push([chat, text, attachments.map(({ name }) => name)]);
};

const page = {
  store,
  /** Which commands were run, and what was sent where with which files. */
  ran: [] as string[],
  sent: [] as [string, string, string[]][],
  /** Draws the composer in another state. */
  set: (_: Partial<State>): void => {},
};

interface State {
  busy: boolean;
  hidden: boolean;
}

declare global {
  var composer: typeof page;
}
globalThis.composer = page;

const commands = (["new", "export", "versions"] as const).map(
  (name, index): SlashCommand => ({
    name,
    label: ["重新开始", "导出聊天记录", "看看其他版本"][index]!,
    icon: (["refresh", "download", "clock"] as const)[index]!,
    run: () => page.ran.push(name),
  }),
);

function Page() {
  const [state, setState] = useState<State>({ busy: false, hidden: false });
  page.set = (change) => setState((last) => ({ ...last, ...change }));
  const [bot] = useStore(({ bots, selection = "" }) => rosterOf(bots).get(selection));
  return (
    <main style={{ display: "flex", flexDirection: "column", justifyContent: "end", height: "100%" }}>
      {bot && (
        <div style={{ ...toneStyle(bot.look), width: "min(100%, 760px)", margin: "0 auto", padding: 16 }}>
          <Composer bot={bot} commands={bot.room ? undefined : commands} {...state} />
        </div>
      )}
    </main>
  );
}

const root = document.getElementById("root");
if (root) {
  createRoot(root).render(
    <PageOf value={pageOf(store)}>
      <Page />
    </PageOf>,
  );
}
