import { expect, test } from "vitest";
import type { ChatLine } from "../../app/model/lines.ts";
import { draftMessage } from "../../app/model/mail-drafts.ts";
import { createRows, type Row, type Setting } from "./rows.ts";

const minute = 60_000;
const noon = new Date(2026, 2, 2, 12).getTime();

/** "bot@5" is a Bot's line of 12:05, "bot:a" one that the member "a" said; the words are the ids, too. */
function lines(...words: string[]): ChatLine[] {
  return words.map((word) => {
    const [, role, speaker, at] = /^(\w+?)\d*(?::(\w+))?(?:@(-?\d+))?$/.exec(word)!;
    const use = {
      command: role === "screen" ? "screen.shot" : "files.read",
      node: "",
      params: {},
      state: "ok",
    };
    return {
      id: word,
      role: role === "screen" ? "device" : role,
      text: word,
      files: [],
      use,
      card: {},
      ask: {},
      form: {},
      ...(speaker && { speaker }),
      ...(at && { at: noon + Number(at) * minute }),
    } as unknown as ChatLine;
  });
}

const rowsOf = (words: string[], setting: Setting = {}) => createRows()(lines(...words), setting);
const ids = (rows: Row[], mark: (row: Row) => unknown) => rows.filter(mark).map(({ line }) => line.id);

test.each<[string, string[], number[]]>([
  ["by side", ["user1", "user2", "bot1", "bot2", "ask1", "bot3"], [0, 4, 16, 4, 16, 16]],
  ["by speaker", ["bot1:a", "bot2:a", "bot3:b", "bot4"], [0, 4, 12, 12]],
  ["below a time", ["user1@0", "bot1@20", "bot2@21"], [0, 0, 4]],
  ["past what is not drawn", ["bot1", "steps", "screen", "bot2"], [0, 4]],
])("lines stand apart %s", (_, words, gaps) => {
  expect(rowsOf(words).map(({ gap }) => gap)).toEqual(gaps);
});

test("a time stands at the first line, after a quarter of an hour, and on a new day", () => {
  const stamped = (...words: string[]) => ids(rowsOf(words), ({ stamp }) => stamp !== undefined);
  expect(stamped("ask1", "user@0", "bot@14", "bot2@29", "screen@40", "bot3@50")).toEqual([
    "user@0",
    "bot2@29",
    "bot3@50",
  ]);
  expect(stamped("user@719", "bot@721")).toEqual(["user@719", "bot@721"]);
});

test("a speaker's name and face stand around what they said in a row", () => {
  const rows = rowsOf(["bot1:a@0", "card1:a@1", "screen@2", "bot2:a@3", "bot3:b@4", "bot4:b@30"]);
  expect(ids(rows, ({ starts }) => starts)).toEqual(["bot1:a@0", "bot3:b@4", "bot4:b@30"]);
  expect(ids(rows, ({ ends }) => ends)).toEqual(["bot2:a@3", "bot3:b@4", "bot4:b@30"]);
});

test.each<[string | undefined, string[]]>([
  ["user1", ["bot1"]],
  ["steps", ["bot2"]],
  ["start", []],
  ["bot2", []],
  ["gone", []],
  [undefined, []],
])("what came after %s is marked as new", (seen, marked) => {
  const rows = rowsOf(["bot0", "user1", "bot1", "steps", "user2", "bot2"], { seen });
  expect(ids(rows, ({ news }) => news)).toEqual(marked);
});

test("what this computer did stands below the line before it, once", () => {
  const entry = (at: number, category = "files") =>
    ({ id: `${at}`, at: noon + at * minute, category }) as never;
  const trails = [entry(-9), entry(2), entry(3, "screen"), entry(5), entry(99)];
  const rows = rowsOf(["user@0", "bot@5", "ask1"], { trails });
  expect(rows.map((row) => row.trails?.map(({ id }) => id) ?? [])).toEqual([["2"], ["5", "99"], []]);
});

test("only the newest question and an unanswered notice are open, and nothing while a reply is in progress", () => {
  const words = ["ask1", "notice1", "user1", "ask2", "card1", "notice2"];
  expect(ids(rowsOf(words), ({ open }) => open)).toEqual(["ask2", "card1", "notice2"]);
  expect(ids(rowsOf(words, { busy: true }), ({ open }) => open)).toEqual([]);
  expect(rowsOf(words)[0]!.answer).toBe("user1");
});

test("in a room each member's last question is open unless that member is at work, and its answer is no other's", () => {
  const words = ["ask0:a", "ask1:a", "ask2:b", "form1:b", "card1:a"];
  const open = (workers?: string[]) =>
    ids(rowsOf(words, { busy: workers !== undefined, workers }), (row) => row.open);
  expect(open()).toEqual(["ask1:a", "ask2:b", "form1:b", "card1:a"]);
  expect(open(["a"])).toEqual(["ask2:b", "form1:b"]);
  const [all, forB] = lines("user1", "user2");
  const rows = createRows()([...lines(...words), all!, { ...forB, to: "b" } as ChatLine], {});
  expect(ids(rows, ({ answer }) => answer === "user2")).toEqual(["ask2:b", "form1:b"]);
  expect(ids(rows, ({ answer }) => answer === "user1")).toEqual([]);
});

test("a card is answered by what the person said after it, and got through with", () => {
  const card = { kind: "takeover", step: "sign_in", site: "a.example" };
  const text = "a.example 登录好了，接着做吧";
  const [first, second] = lines("card1", "card2").map((line) => ({ ...line, card }) as ChatLine);
  const [user] = lines("user1").map((line) => ({ ...line, text }) as ChatLine);
  const answers = (...all: (ChatLine | undefined)[]) =>
    createRows()(all as ChatLine[], {}).flatMap(({ line, answer }) => (line.role === "card" ? [answer] : []));
  expect(answers(first, user, second)).toEqual([text, undefined]);
  expect(answers(first, { ...user, send: { state: "failed", since: 0 } } as ChatLine)).toEqual([undefined]);
});

test("a row stays the same while it says the same, also once the gateway has named the message", () => {
  const rows = createRows();
  const sent: ChatLine = {
    id: "n1",
    role: "user",
    text: "好",
    files: [],
    send: { state: "sending", since: 0 },
  };
  const before = rows([...lines("user1", "bot1"), sent], {});
  const held: ChatLine = { id: "m1", role: "user", text: "好", files: [], nonce: "n1" };
  const first = before.slice(0, 2).map(({ line }) => line);
  const after = rows([...first, held], { hidden: ["other"] });
  expect(after.slice(0, 2).every((row, index) => row === before[index])).toBe(true);
  expect(after[2]!.key).toBe(before[2]!.key);
  expect(rows([...first, held], {})).toBe(after);
});

test("a command of a reply that was stopped is over, also while the next reply is in progress", () => {
  const use = { command: "shell.run", node: "", params: {}, state: "running" };
  const [line] = lines("device1").map((one) => ({ ...one, role: "device", use }) as ChatLine);
  const rows = createRows();
  const over = [true, false, true].map((busy) => rows([line!], { busy })[0]?.over ?? false);
  expect(over).toEqual([false, true, true]);
});

test("messages that are named alike have a row each, and keep it", () => {
  const make = createRows();
  const said = lines("user1", "user2", "user3").map((line) => ({ ...line, nonce: "same" }) as ChatLine);
  const before = make(said.slice(0, 2), {});
  const after = make(said, {});
  expect(new Set(after.map(({ key }) => key)).size).toBe(3);
  expect(after.slice(0, 2).every((row, at) => row === before[at])).toBe(true);
  // A Bot may name all of its calls so.
  const began = process.cpuUsage(); // others may have the machine
  const many = make(Array(20_000).fill(said[0]), {});
  expect(new Set(many.map(({ key }) => key)).size).toBe(20_000);
  expect(process.cpuUsage(began).user).toBeLessThan(5_000_000);
});

test("a draft stays sent when the person deletes the words that sent it", () => {
  const mail = { kind: "draft", send: "gmail", to: "a@b.cn", subject: "", text: "周二见" };
  const text = draftMessage("Gmail", mail.to, mail.subject, mail.text);
  const chat = [
    { id: "draft", role: "card", card: mail },
    { id: "sent", role: "user", text, files: [] },
  ] as unknown as ChatLine[];
  expect(createRows()(chat, { hidden: ["sent"] })).toMatchObject([{ answer: text }]);
});
