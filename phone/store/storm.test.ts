import { expect, test } from "vitest";
import type { Attachment } from "../../src/renderer/app/model/attachments.ts";
import { simulate } from "../../src/renderer/app/store/testing.ts";
import { list, record, string } from "../../src/shared/read.ts";
import { createStore } from "./store.ts";
import { noFiles } from "./waiting-files.ts";

const room = "room:gweekly";

/** The same numbers each time. */
function dice(seed: number) {
  let state = seed * 2_654_435_761 + 1;
  return (sides: number) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0;
    return (state >>> 8) % sides;
  };
}

const photoOf = (id: string): Attachment => ({
  id,
  name: `${id}.png`,
  type: "image",
  mimeType: "image/png",
  content: "aGFsdmV4",
  size: 6,
  origin: "file",
});

test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  "through tunnels and ended pages nothing is lost or said twice (%d)",
  async (seed) => {
    const roll = dice(seed);
    const files = noFiles();
    const { open, pass, world } = simulate({ make: (options) => createStore({ ...options, files }) });
    let linked = true;
    const answers = {
      "chat.send": async (_: unknown, real: () => Promise<unknown>) => {
        const fate = roll(6);
        if (fate === 0) throw new Error("连接断了");
        const answer = await real();
        if (fate === 1) throw new Error("连接断了，没有等到回答");
        return fate === 2 ? new Promise(() => {}) : answer;
      },
      reconnect: () => (linked ? null : Promise.reject(new Error("连不上"))),
    };
    let page = await open({ answers });
    await pass(3000);
    const said: { chat: string; text: string; photo?: string }[] = [];
    for (let step = 0; step < 40; step++) {
      const { store } = page;
      const chat = ["main", "digest", room][roll(3)]!;
      // Whoever finds words in the composer sees first whether the chat has them.
      if (linked && store.snapshot().drafts[chat]) await pass(15_000);
      const { drafts, files: attached } = store.snapshot();
      const does = roll(8);
      if (does < 4 && !store.busy(chat)) {
        // What stands in the composer goes out with what is written now.
        const text = `第 ${step} 句。`;
        const photo = chat !== room && roll(2) === 0 ? `photo-${step}` : undefined;
        said.push({ chat, text, ...(photo && { photo }) });
        const whole = [drafts[chat], text].filter(Boolean).join("\n\n");
        const attachments = [...(attached[chat] ?? []), ...(photo ? [photoOf(photo)] : [])];
        store.draft(chat, "");
        store.attach(chat, () => []);
        void store.send(chat, whole, { attachments });
      } else if (does === 4) {
        linked = !linked;
        await page.setLink({ phase: linked ? "ready" : "connecting" });
      } else if (does === 5) {
        const { storage } = page;
        page.close();
        await pass(roll(20) * 1000);
        page = await open({ storage, answers, link: { phase: linked ? "ready" : "connecting" } });
      }
      await pass(roll(30) * 500);
    }
    linked = true;
    page.answers["chat.send"] = (_, real) => real();
    await page.setLink({ phase: "ready" });
    await pass(600_000);

    const { drafts, files: attached } = page.store.snapshot();
    const [first = ""] = page.store.room(room)!.members;
    for (const { chat, text, photo } of said) {
      const sessionKey = chat === room ? `agent:${first}:group-gweekly` : `agent:${chat}:main`;
      const { messages } = record(await world.request("chat.history", { sessionKey, limit: 1000 }));
      const mine = list(messages).filter((message) => record(message).role === "user");
      const told = mine.filter((message) => string(record(message).content).includes(text));
      const waits = drafts[chat]?.includes(text) ?? false;
      expect([text, told.length + Number(waits)]).toEqual([text, 1]);
      if (photo)
        expect([
          photo,
          JSON.stringify(mine).includes(photo) || attached[chat]?.some(({ id }) => id === photo),
        ]).toEqual([photo, true]);
    }
  },
);
