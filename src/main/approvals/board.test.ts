import { expect, test, vi } from "vitest";
import { until } from "../../../test/until.ts";
import { heldClock } from "../../renderer/demo/world/held-clock.ts";
import { channels } from "../../shared/channels.ts";
import type { Raw } from "../../shared/read.ts";
import type { Approval } from "../../shared/records.ts";
import type { Desktop, Window } from "../desktop/desktop.ts";
import type { MainWindow } from "../windows/main.ts";
import { Board } from "./board.ts";

const card = (id: string): Approval => ({
  id,
  sessionKey: "agent:digest:main",
  command: "shell.run",
  category: "shell",
  title: "",
  code: id,
  expiresAt: 60_000,
});

test("a page is told what waits as soon as it listens, and no other twice", () => {
  const told: unknown[] = [];
  const windows = ["late", "soon"].map((name) => ({
    push: (channel: string) => channel === channels.approval && told.push(name),
  })) as unknown as Window[];
  const board = new Board({ windows } as unknown as Desktop, { window: null } as MainWindow, heldClock(0));
  board.announce(card("a"));
  told.length = 0;
  for (const window of windows.toReversed()) board.tell(window);
  expect(told).toEqual(["soon", "late"]);
});

test("a person elsewhere is called only for what no window answered, and led to it", () => {
  const clock = heldClock(0);
  const notices: { body: string; press?: () => void }[] = [];
  const led: unknown[] = [];
  const desktop: Partial<Desktop> = {
    windows: [],
    notify: ({ body }, press) => Boolean(notices.push({ body, press })),
  };
  const main: Partial<MainWindow> = { window: null, reveal: (link) => led.push(link) };
  const board = new Board(desktop as Desktop, main as MainWindow, clock);
  for (const id of ["answered", "waits"]) board.announce(card(id));
  clock.pass(100);
  board.drop("answered");
  clock.pass(1000);
  board.announce(card("waits"));
  clock.pass(1000);
  expect(notices.map(({ body }) => body)).toEqual(["waits"]);
  notices[0]?.press?.();
  expect(led).toEqual(["halvexbot://bot?id=digest"]);

  // Who was called often enough is called again once none of that waits any more.
  for (const id of ["b", "c", "d"]) board.announce(card(id));
  clock.pass(60_000);
  board.announce({ ...card("later"), expiresAt: 120_000 });
  clock.pass(1000);
  expect(notices.map(({ body }) => body)).toEqual(["waits", "b", "c", "later"]);
});

test("no card comes up under a Bot's clicks, and no click is made while one waits", async () => {
  const clock = heldClock(0);
  const shown: unknown[] = [];
  const windows = [{ push: (_: string, card: Approval) => shown.push(card.id) }];
  const desktop = { windows, notify: () => true } as unknown as Desktop;
  const board = new Board(desktop, { window: null } as MainWindow, clock);
  let ended = false;
  await board.handOver(
    async () => {
      for (const id of ["a", "b"]) board.announce(card(id));
      board.drop("a");
      expect(shown).toEqual([]);
      clock.pass(10_000);
      expect(ended).toBe(true);
    },
    () => {
      ended = true;
    },
  );
  expect(shown).toEqual(["b"]);
  await expect(board.handOver(async () => {})).rejects.toMatchObject({ code: "BUSY" });
  clock.pass(60_000);
  expect(await board.handOver(async () => "clicked")).toBe("clicked");
});

test("a dialog, and a link that somebody opens, waits for a Bot's clicks to end, and none is made while it stands", async () => {
  const clock = heldClock(0);
  let answer = (_: boolean) => {};
  const ask = vi.fn(() => new Promise<boolean>((done) => (answer = done)));
  const board = new Board({ windows: [], ask } as unknown as Desktop, { window: null } as MainWindow, clock);
  let asked: Promise<boolean> | undefined;
  const link = vi.fn();
  await board.handOver(async () => {
    asked = board.ask({ message: "要连接吗？", accept: "连接" });
    clock.pass(1000);
    expect(ask).not.toHaveBeenCalled();
    void board.free().then(link);
  });
  expect(link).not.toHaveBeenCalled();
  await expect(board.handOver(async () => {})).rejects.toMatchObject({ code: "BUSY" });
  clock.pass(1000);
  await until(() => expect([ask, link].map(({ mock }) => mock.calls.length)).toEqual([1, 1]));
  answer(true);
  expect(await asked).toBe(true);
  expect(await board.handOver(async () => "clicked")).toBe("clicked");
});

test("of hundreds of questions so many come up as somebody looks through, and the others as these go", () => {
  const clock = heldClock(0);
  const shown: string[] = [];
  const windows = [{ push: (_: string, { id }: Approval) => shown.push(id) }];
  const desktop = { windows, notify: () => true } as unknown as Desktop;
  const board = new Board(desktop, { window: null } as MainWindow, clock);
  const group = "agent:digest:telegram:group:-1";
  const all = Array.from({ length: 600 }, (_, index) => String(index));
  for (const id of all)
    board.announce({ ...card(id), sessionKey: group, expiresAt: 1000 * (Number(id) + 1) });
  const most = shown.length;
  expect(most).toBeLessThan(100);
  const others = ["main", "dashboard:1"].map((place) => ({
    ...card(place),
    sessionKey: `agent:digest:${place}`,
  }));
  for (const one of [...others, { ...card("another Bot"), sessionKey: "agent:x:telegram:group:-1" }])
    board.announce(one);
  expect(shown.splice(most)).toEqual(["main", "dashboard:1", "another Bot"]);
  for (const id of all.slice(0, 200)) board.drop(id);
  expect(shown).toEqual(all.slice(0, 200 + most));
  // What nobody answers in time makes room, too.
  clock.pass(220_000);
  expect(shown.length).toBeGreaterThan(200 + most);
  expect(shown).toEqual(all.slice(0, shown.length));
});

test("what others ask steps aside for the person's own work, and comes back after it", async () => {
  const clock = heldClock(0);
  const told: unknown[] = [];
  const windows = [{ push: (_: string, { id, event }: Raw) => told.push(id ?? event) }];
  const desktop = { windows, notify: () => true } as unknown as Desktop;
  const board = new Board(desktop, { window: null } as MainWindow, clock);
  const asks = (id: string) => board.announce({ ...card(id), sessionKey: "agent:digest:telegram:group:-1" });
  asks("a");
  const click = board.handOver(async () => told.push("click"));
  clock.pass(300);
  await click;
  asks("b");
  clock.pass(9000);
  await board.handOver(async () => told.push("click"));
  clock.pass(9000);
  expect(told).toEqual(["a", "host.approval.settled", "click", "click"]);
  clock.pass(1000);
  expect(told.slice(4)).toEqual(["a", "b"]);
});
