/*
 * Shows the chat component on its own, fed from a store whose host never answers, and drives it
 * through the global `bench`. `mount` starts a chat under a new id, `stream` sends the growing
 * reply through the store's handler, `end` turns it into an ordinary line, and `type` works on the
 * input field itself. `stream` and `end` use the chat of the last `mount`, so that has to come
 * first.
 */
import "../../src/renderer/ui/kit/tokens.css";
import "../../src/renderer/ui/kit/base.css";
import { createRoot } from "react-dom/client";
import type { ChatLine } from "../../src/renderer/app/model/lines.ts";
import { keyOf } from "../../src/renderer/app/model/session-keys.ts";
import { createStore, setStore } from "../../src/renderer/app/store/store.ts";
import { pageOf } from "../../src/renderer/ui/app/page-of-store.ts";
import { Chat } from "../../src/renderer/ui/chat/Chat.tsx";
import { installBeat } from "../../src/renderer/ui/kit/beat.ts";
import { PageOf } from "../../src/renderer/ui/kit/page.ts";
import { channels, listeners } from "../../src/shared/channels.ts";
import { createHost } from "../../src/shared/host.ts";
import type { Bench } from "./texts.ts";

// The chat view alone, with nobody at the other end, for `bench/chat.ts` and whoever measures it from outside.
const host = createHost("bench", channels, listeners, {
  // A promise that never settles leaves calls pending, so neither an answer nor an error from here
  // disturbs a measurement.
  invoke: () => new Promise(() => {}),
  subscribe: () => () => {},
});
const store = createStore({ host });
setStore(store);

const look = { shape: "hex", color: "sky" } as const;
/** Who speaks in turn, where the chat is to be a room. */
const members = new URLSearchParams(location.search).has("room") ? ["甲", "乙", "丙"] : [];
let chats = 0;
let said = "";
let field: HTMLElement | null = null;

const page: Bench = {
  mount(messages) {
    const id = `chat-${++chats}`;
    const lines = messages.map(({ role, text, time }, index): ChatLine => {
      const common = { id: `line-${index}`, text, files: [], at: time };
      // Outside a room `index % 0` is NaN and the speaker undefined, so the property is left out
      // below. In a room, index 4 goes to 乙, as 4 % 3 = 1.
      const speaker = members[index % members.length];
      return role === "user" ? { ...common, role } : { ...common, role: "bot", ...(speaker && { speaker }) };
    });
    said = "";
    store.patch({
      link: { phase: "ready" },
      listed: true,
      bots: [
        { id, name: "助手", look, ...(members.length > 0 && { members, room: true }) },
        ...members.map((member) => ({ id: member, name: member, look })),
      ],
      selection: id,
      lines: { [id]: lines },
      loaded: { [id]: true },
      live: {},
    });
  },

  stream(text) {
    said += text;
    const sessionKey = keyOf(`chat-${chats}`);
    // The message carries the whole reply so far, not just the new piece.
    const message = { role: "assistant", content: said };
    store.handle("chat", { sessionKey, runId: `run-${chats}`, state: "delta", message });
  },

  end() {
    const id = `chat-${chats}`;
    const reply: ChatLine = { id: "reply", role: "bot", text: said, files: [], at: Date.now() };
    // One patch does both, so the reply is never there twice or missing in between.
    store.patch(({ lines }) => ({ live: {}, lines: { ...lines, [id]: [...lines[id]!, reply] } }));
  },

  type(text) {
    // Looks the field up again once the page has replaced it.
    if (!field?.isConnected)
      field = document.querySelector("textarea, [contenteditable]:not([contenteditable=false])");
    if (document.activeElement !== field) field?.focus();
    document.execCommand("insertText", false, text);
  },
};

globalThis.bench = page;
installBeat();

createRoot(document.getElementById("root")!).render(
  <PageOf value={pageOf(store)}>
    <Chat onPanel={() => {}} />
  </PageOf>,
);
