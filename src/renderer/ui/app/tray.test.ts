/*
 * Checks what `reportTray` sends for three chats: one in view, one with news and one empty.
 * Changes are gathered for 400 milliseconds, so the test passes that time after a change before it
 * reads the latest report.
 */
import { expect, test } from "vitest";
import type { TrayItem } from "../../../shared/records.ts";
import { simulate } from "../../app/store/testing.ts";
import { reportTray } from "./tray.ts";

test("the tray names what waits and what is new, but not the chat before the person's eyes", async () => {
  const { open, pass } = simulate();
  const { store, asked, seat } = await open();
  await pass(3000);
  const look = { shape: "hex", color: "mint" } as const;
  const line = (id: string, text: string) => ({ id, role: "bot" as const, text, files: [] });
  const page = new EventTarget();
  const end = reportTray(store, page);
  store.patch({
    bots: ["a", "b", "c"].map((id) => ({ id, name: id.toUpperCase(), look })),
    selection: "a",
    lines: { a: [line("1", "好了")], b: [line("2", "旧的"), line("3", `**${"新".repeat(90)}**`)], c: [] },
    seen: { a: "start", b: "2" },
    approvals: [],
  });
  // The items are the first argument of each call.
  const reports = () => asked("report-tray").map(({ args }) => (args as [TrayItem[]])[0]);
  await pass(399);
  expect(reports()).toEqual([]);
  // One line follows the seen "2", hence one unread. The preview loses its asterisks and is cut
  // from 90 characters to 80.
  const news = { id: "b", name: "B", unread: 1, preview: "新".repeat(80) };
  await pass(1);
  // The start and the patch share one report, as the later request cancels the earlier timer.
  expect(reports()).toEqual([[news]]);

  const approval = { id: "x", title: "读取日历", sessionKey: "agent:a:main" };
  store.patch({ approvals: [approval as never] });
  await pass(400);
  // The approval belongs to "a", which is selected in a focused window and so stays out.
  expect(reports().at(-1)).toEqual([news]);
  // With the focus gone, "a" appears because of its approval; as the selected chat it still counts
  // no unread lines.
  seat.focused = false;
  page.dispatchEvent(new Event("blur"));
  await pass(400);
  expect(reports().at(-1)).toEqual([
    { id: "a", name: "A", unread: 0, waiting: "读取日历", preview: "好了" },
    news,
  ]);
  store.patch({ approvals: [], seen: { a: "1", b: "3" } });
  await pass(400);
  expect(reports().at(-1)).toEqual([]);
  end();
});
