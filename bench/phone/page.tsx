import "../../src/renderer/ui/kit/tokens.css";
import "../../src/renderer/ui/kit/base.css";
import "../../phone/phone.css";
import { startPhone } from "../../phone/start.tsx";
import type { ChatLine } from "../../src/renderer/app/model/lines.ts";
import { keyOf } from "../../src/renderer/app/model/session-keys.ts";
import { route } from "../../src/renderer/app/route.ts";
import { channels, listeners } from "../../src/shared/channels.ts";
import { createHost } from "../../src/shared/host.ts";
import type { Bench, BenchMessage } from "../chat/texts.ts";

// The phone's page with a long list of Bots and nobody at the other end, for `bench/phone.ts`.
const host = createHost("mobile", channels, listeners, {
  invoke: (channel) =>
    channel === channels.state ? Promise.resolve({ phase: "connecting" }) : new Promise(() => {}),
  subscribe: () => () => {},
});
const store = await startPhone(host);

const others = 60;
let chats = 0;
let said = "";
let field: HTMLElement | null = null;

const linesOf = (messages: readonly BenchMessage[]) =>
  messages.map(({ role, text, time }, index): ChatLine => {
    const common = { id: `line-${index}`, text, files: [], at: time };
    return role === "user" ? { ...common, role } : { ...common, role: "bot" };
  });

const page: Bench = {
  mount(messages) {
    const id = `chat-${++chats}`;
    const ids = [id, ...Array.from({ length: others }, (_, index) => `other-${index}`)];
    said = "";
    store.patch({
      link: { phase: "ready" },
      listed: true,
      bots: ids.map((id) => ({ id, name: `助手 ${id}`, look: { shape: "hex", color: "sky" } })),
      lines: Object.fromEntries(
        ids.map((one) => [one, linesOf(one === id ? messages : messages.slice(-40))]),
      ),
      loaded: { [id]: true },
      live: {},
    });
    route(`halvexbot://bot?id=${id}`);
  },

  stream(text) {
    said += text;
    const sessionKey = keyOf(`chat-${chats}`);
    const message = { role: "assistant", content: said };
    store.handle("chat", { sessionKey, runId: `run-${chats}`, state: "delta", message });
  },

  end() {},

  type(text) {
    if (!field?.isConnected)
      field = document.querySelector<HTMLElement>("[contenteditable]:not([contenteditable=false])");
    if (document.activeElement !== field) field?.focus();
    document.execCommand("insertText", false, text);
  },
};

globalThis.bench = page;
