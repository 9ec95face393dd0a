import { expect, test } from "vitest";
import { simulate } from "./testing.ts";

const facts = { connected: [] };

test("a Bot is asked to speak first once the link is there", async () => {
  const { open, pass } = simulate();
  const { store, setLink, asked, answers } = await open({ link: { phase: "resting", place: "cloud" } });
  answers.reconnect = () => setLink({ phase: "connecting" });
  const kicked = store.kickoff("main", facts);
  await pass(1000);
  expect([asked("reconnect").length, asked("chat.send").length]).toEqual([1, 0]);
  expect(store.busy("main")).toBe(true);
  await setLink({ phase: "ready" });
  await kicked;
  expect(asked("chat.send")).toHaveLength(1);
  await pass(20_000);
  expect(store.busy("main")).toBe(false);
  expect(store.snapshot().lines.main?.at(-1)?.role).toBe("ask");
});

test("a first word that can't be sent leaves no turn behind, and says why", async () => {
  const { open } = simulate();
  const { store, setLink, answers } = await open({ link: { phase: "resting", place: "cloud" } });
  answers.reconnect = () => setLink({ phase: "offline", reason: "连不上云端" });
  await expect(store.kickoff("main", facts)).rejects.toThrow("连不上云端");
  expect(store.busy("main")).toBe(false);
});

test("a move to this Mac is told step by step, and so is its failure", async () => {
  const { open, push } = simulate();
  const status = { place: "local", installed: false, running: false, awake: false };
  const { store } = await open({ answers: { place: () => ({ ...status, step: "下载" }) } });
  const steps: string[] = [];
  const settled = store.settlePlace((step) => steps.push(step));
  await Promise.resolve();
  push("placeChanged", { ...status, step: "安装" });
  push("placeChanged", { ...status, error: "磁盘满了" });
  await expect(settled).rejects.toThrow("没能把 Bot 装到这台 Mac 上：磁盘满了");
  expect(new Set(steps)).toEqual(new Set(["下载", "安装"]));
});

test("a place that is there but has no link is waited for, not for ever", async () => {
  const { open, pass } = simulate();
  const { store } = await open({ link: { phase: "offline", place: "local" } });
  const outcome = store.settlePlace().then(
    () => "",
    (error: Error) => error.message,
  );
  await pass(121_000);
  expect(await outcome).toBe("Bot 还没准备好，过一会儿再试");
});
