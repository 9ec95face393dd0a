import { expect, test } from "vitest";
import type { Approval } from "../../shared/records.ts";
import { Mirrors } from "./mirror.ts";

test.each([
  ["meeting.start", "开始记会议"],
  ["meeting.stop", "停止记会议"],
  ["screen.snapshot", "截屏给 Bot 看"],
  ["screen.control", "接管屏幕（动鼠标键盘）"],
  ["screen.batch", "使用 App"],
  ["screen.apps", "使用 App"],
])("other devices read of %s what it is", async (command, kind) => {
  const asked: unknown[] = [];
  const mirrors = new Mirrors({
    call: async () => {},
    callAside: async (_, { title }) => asked.push(title),
    deviceName: async () => "书房",
    now: () => 0,
    waits: () => true,
  });
  await mirrors.mirror({ id: "a", command, title: "停止记会议" } as Approval);
  expect(asked).toEqual([`在 书房 上${kind}`]);
});
