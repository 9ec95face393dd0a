import { expect, test } from "vitest";
import { wait } from "../../../shared/clock.ts";
import type { LinkState } from "../../../shared/records.ts";
import type { ChatLine } from "../model/lines.ts";
import { memoryStorage } from "../surroundings/surroundings.ts";
import { type Answer, simulate } from "./testing.ts";

// A person works on two Macs while requests fail, answers get lost, links break and windows end. STORMS asks for more.
const storms = Number(process.env.STORMS ?? 12);

const room = "room:gweekly";
const chats = ["main", "analyst", "digest", room];

/** The same numbers each time. */
function dice(seed: number): () => number {
  let state = seed * 7919;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}

const shown = (lines: readonly ChatLine[] = []) =>
  lines
    .filter((line) => !("send" in line && line.send))
    .map((line) => ("text" in line ? line.text : line.role));

test.each(Array.from({ length: storms }, (_, seed) => seed))(
  "all windows agree after storm %i",
  async (seed) => {
    const emptied = "digest";
    const random = dice(seed);
    const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;
    const { clock, pass, open } = simulate();
    const macs = [0, 1].map(() => ({ storage: memoryStorage(), breaks: 0 }));
    type Mac = (typeof macs)[number];
    let calm = false;

    const answerOn =
      (mac: Mac): Answer =>
      async (_, real) => {
        const { breaks } = mac;
        await wait(clock, 5 + random() * 60);
        if (mac.breaks !== breaks || (!calm && random() < 0.05)) throw new Error("断了");
        const answer = await real();
        if (!calm && random() < 0.05) throw new Error("没有等到回答");
        return answer;
      };
    const enter = async (mac: Mac, quiet = false) => {
      const answers = new Proxy({}, { get: () => answerOn(mac) });
      return { mac, quiet, ...(await open({ storage: mac.storage, quiet, answers })) };
    };
    let windows = [await enter(macs[0]!), await enter(macs[0]!, true), await enter(macs[1]!)];
    const setLink = async (mac: Mac, phase: LinkState["phase"]) => {
      if (phase !== "ready") mac.breaks++;
      for (const window of windows) if (window.mac === mac) await window.setLink({ phase });
    };
    await pass(3000);

    const written: { chat: string; text: string }[] = [];
    const acts = [
      () => {
        const message = { chat: pick(chats.slice(0, 3)), text: `第 ${written.length} 句` };
        written.push(message);
        pick(windows).store.send(message.chat, message.text);
      },
      () => {
        const message = { chat: room, text: `${pick(["@小满 ", "大家，"])}第 ${written.length} 问` };
        written.push(message);
        pick(windows).store.send(room, message.text);
      },
      () => {
        pick(windows).store.select(pick(chats));
      },
      () => {
        pick(windows).store.stop(pick(chats));
      },
      () => {
        const { store } = pick(windows);
        const chat = pick(chats);
        const line = store.snapshot().lines[chat]?.find(({ role }) => role === "bot");
        if (line) store.pinLine(chat, line, "记住", random() < 0.6);
        if (line) store.hideLine(chat, line.id, random() < 0.6);
      },
      () => {
        pick(windows)
          .store.fresh(emptied, false)
          .catch(() => {});
      },
      async () => {
        const mac = pick(macs);
        await setLink(mac, pick(["connecting", "offline", "resting"]));
        clock.after(random() * 5000, () => setLink(mac, "ready"));
      },
      async () => {
        const old = pick(windows);
        old.close();
        windows = [...windows.filter((window) => window !== old), await enter(old.mac, old.quiet)];
      },
    ];
    for (let step = 0; step < 60; step++) {
      await pick(acts)();
      await pass(pick([0, 20, 100, 700, 3000]));
      const numbered = windows.flatMap(({ store }) =>
        chats.map((chat) => shown(store.snapshot().lines[chat]).filter((text) => /^第 \d+ 句$/.test(text))),
      );
      expect(numbered).toEqual(numbered.map((texts) => [...new Set(texts)]));
    }
    calm = true;
    await pass(10_000);
    for (const mac of macs) await setLink(mac, "ready");
    await pass(400_000);

    const { store: witness } = await open();
    await pass(5000);
    const truth = witness.snapshot();
    for (const { store } of windows) {
      const { lines, live, pinned, hiddenLines } = store.snapshot();
      expect(live).toEqual({});
      for (const chat of chats) {
        expect(shown(lines[chat])).toEqual(shown(truth.lines[chat]));
        expect(pinned[chat] ?? []).toMatchObject((truth.pinned[chat] ?? []).map(({ id }) => ({ id })));
        expect(new Set(hiddenLines[chat])).toEqual(new Set(truth.hiddenLines[chat]));
      }
    }
    const places = written.map(({ chat, text }) => {
      const waiting = windows.flatMap(({ store }) => store.work.outbox.of(chat)).map(({ line }) => line);
      return [...shown(truth.lines[chat]), ...waiting.map((line) => line.text)].filter((one) => one === text)
        .length;
    });
    expect(places).toEqual(
      written.map(({ chat }, index) => (chat === emptied ? Math.min(places[index]!, 1) : 1)),
    );
  },
);
