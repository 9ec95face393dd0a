import { expect, test } from "vitest";
import { memoryStorage } from "../surroundings/surroundings.ts";
import { simulate } from "./testing.ts";

const file = (name: string) =>
  ({ id: name, name, type: "file", mimeType: "text/plain", size: 1, origin: "file", content: "" }) as const;
const lost = (...names: string[]) => `${names.map((name) => `「${name}」`).join("")}没能留下来，请重新添加`;

test("the main window tells of files that ended with a window, and of those alone", async () => {
  const storage = memoryStorage();
  storage.setItem("halvex.attached.main", '["旧.txt"]');
  const { open, pass } = simulate();
  const main = await open({ storage });
  const beside = await open({ storage, quiet: true });
  const wait = (window: typeof main, chat: string, ...names: string[]) =>
    window.store.attach(chat, () => ({ files: names.map(file) }));
  wait(main, "digest", "这里.txt");
  wait(beside, "digest", "那里.txt");
  wait(beside, "analyst", "发了.txt");
  wait(beside, "analyst");
  await pass(2000);
  expect(main.store.snapshot().faults).toEqual({ main: lost("旧.txt") });

  beside.close();
  await pass(2000);
  expect(main.store.snapshot().faults).toEqual({ main: lost("旧.txt"), digest: lost("那里.txt") });

  main.close();
  const next = await open({ storage });
  await pass(2000);
  expect(next.store.snapshot().faults).toEqual({ digest: lost("这里.txt") });
});

test("the main window tells, too, of files that a message written anew elsewhere has pushed aside", async () => {
  const storage = memoryStorage();
  const { open, pass } = simulate();
  const main = await open({ storage });
  const beside = await open({ storage, quiet: true });
  await pass(2000);
  beside.store.attach("main", () => ({ files: [file("工资单.txt")] }));
  const { id } = main.store.snapshot().lines.main!.findLast(({ role }) => role === "user")!;
  await beside.store.load("main");
  await beside.store.rewrite("main", id);
  beside.close();
  await pass(2000);
  expect(main.store.snapshot().faults.main).toBe(lost("工资单.txt"));
});
