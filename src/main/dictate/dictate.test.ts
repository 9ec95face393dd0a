import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import type { DictationEvent } from "../../shared/records.ts";
import { systemClock } from "../clock.ts";
import { createDictation } from "./dictate.ts";

/** A Mac whose program for dictation is this script; agreed time passes so much faster there. */
function mac(script: string, speed = 1) {
  const folder = mkdtempSync(join(tmpdir(), "halvex-dictate-"));
  const program = join(folder, "halvex-dictate");
  writeFileSync(program, script, { mode: 0o755 });
  const events: DictationEvent[] = [];
  const clock = { now: Date.now, after: (ms: number, run: () => void) => systemClock.after(ms / speed, run) };
  const dictation = createDictation({
    platform: "darwin",
    program,
    clock,
    send: (event) => events.push(event),
  });
  onTestFinished(() => {
    dictation.endDictation();
    rmSync(folder, { recursive: true });
  });
  const of = (id: string) => events.filter((event) => event.id === id).map(({ id: _, ...event }) => event);
  const until = (id: string, type: string) =>
    expect.poll(() => of(id).map((event) => event.type)).toContain(type);
  return { ...dictation, of, until, events };
}

const say = (event: object) => `echo '${JSON.stringify(event)}'\n`;
const listening = `#!/bin/sh\n${say({ type: "asking", what: "camera" })}${say({ type: "ready" })}echo noise\n`;

test("what is said comes as it is heard, and the last words after the end", async () => {
  const partial = say({ type: "partial", text: "你好" });
  const { startDictation, stopDictation, of, until } = mac(
    `${listening}${partial}read stop\n${say({ type: "final", text: "你好。" })}${partial}`,
  );
  const first = await startDictation();
  await until(first, "partial");
  stopDictation("another");
  const second = await startDictation("en-US");
  await until(first, "final");
  expect(of(first)).toEqual([
    { type: "asking", what: "microphone" },
    { type: "ready" },
    { type: "partial", text: "你好" },
    { type: "final", text: "你好。" },
  ]);
  await until(second, "partial");
  stopDictation(second);
  await until(second, "final");
});

test("the microphone never stays on: a program that won't stop is ended, and so is its dictation", async () => {
  const { startDictation, stopDictation, of, until } = mac(`${listening}exec sleep 60`, 20);
  const id = await startDictation();
  await until(id, "ready");
  stopDictation(id);
  await until(id, "final");
  expect(of(id).at(-1)).toEqual({ type: "final", text: "" });
});

test("what goes wrong is told once, or fails the request", async () => {
  const denied = { type: "error", code: "MIC_DENIED", message: "没有麦克风权限" };
  const { startDictation, of, until } = mac(`#!/bin/sh\n${say(denied)}${say({ type: "error" })}`);
  const id = await startDictation();
  await until(id, "error");
  expect(of(id)).toEqual([denied]);

  const broken = mac("#!/nowhere\n");
  await expect(broken.startDictation()).rejects.toThrow("听写的程序没能打开");
  expect(broken.events).toEqual([]);
  const other = createDictation({ platform: "linux", program: "/bin/sh", clock: systemClock, send() {} });
  await expect(other.startDictation()).rejects.toThrow("这台电脑上用不了听写");
});
