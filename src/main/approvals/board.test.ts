import { expect, test } from "vitest";
import { heldClock } from "../../renderer/demo/world/held-clock.ts";
import type { Approval } from "../../shared/records.ts";
import type { Desktop } from "../desktop/desktop.ts";
import type { MainWindow } from "../windows/main.ts";
import { Board } from "./board.ts";

test("a person elsewhere is called only for what no window answered, and led to it", () => {
  const clock = heldClock(0);
  const notices: { body: string; press?: () => void }[] = [];
  const led: unknown[] = [];
  const desktop: Partial<Desktop> = {
    windows: [],
    on: () => {},
    notify: ({ body }, press) => Boolean(notices.push({ body, press })),
  };
  const main: Partial<MainWindow> = { window: null, reveal: (link) => led.push(link) };
  const board = new Board(desktop as Desktop, main as MainWindow, clock);
  const card = (id: string): Approval => ({
    id,
    sessionKey: "agent:digest:main",
    command: "shell.run",
    category: "shell",
    title: "",
    code: id,
    expiresAt: 60_000,
  });
  for (const id of ["answered", "waits"]) board.announce(card(id));
  clock.pass(100);
  board.drop("answered");
  clock.pass(1000);
  board.announce(card("waits"));
  clock.pass(1000);
  expect(notices.map(({ body }) => body)).toEqual(["waits"]);
  notices[0]?.press?.();
  expect(led).toEqual(["halvexbot://bot?id=digest"]);
});
