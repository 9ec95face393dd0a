/*
 * Checks what is remembered of the files in sent messages, and how a transcript line finds them
 * again. Stores opened on one shared table act as successive pages or as windows side by side.
 * Records go in through `remember` and are looked up through `sentFor`, by id first and otherwise
 * by bot, words and time.
 */
import { expect, test } from "vitest";
import type { Attachment } from "../model/attachments.ts";
import { createSent } from "./sent.ts";
import { sharedTable } from "./testing.ts";

/**
 * `size` counts characters unless given and is not checked against `content`: "# 标题" has size 4
 * though its bytes are more.
 */
const file = (
  name: string,
  text: string,
  size = text.length,
  type: Attachment["type"] = "file",
): Attachment => ({
  id: name,
  name,
  type,
  mimeType: "",
  content: Buffer.from(text).toString("base64"),
  size,
  origin: "file",
});

/**
 * These three bytes are AQID in base64, which the expected preview ends with.
 */
const shrink = async () => ({ bytes: new Uint8Array([1, 2, 3]), width: 800, height: 600 });
const minute = 60_000;

test("a message's pictures and short texts are kept for the next page", async () => {
  const table = sharedTable<unknown>();
  await createSent(table.open(), undefined, shrink).remember("1", { bot: "a", text: "看看", at: 5 }, [
    file("a.png", "x", 9, "image"),
    file("b.MD", "# 标题"),
    file("c.md", "x", 300_000),
    file("d.pdf", "x"),
    { ...file("e.txt", ""), content: Buffer.from([0xff]).toString("base64") },
    { ...file("f.csv", ""), content: Buffer.from([0xd6, 0xd0, 0xce, 0xc4]).toString("base64") },
  ]);
  const next = createSent(table.open(), undefined, shrink);
  await next.start();
  // The id finds the record, so the words are not compared. c.md is over 262,144 and the ending of
  // d.pdf is not a readable one, so neither has text; `toEqual` takes an undefined member as
  // absent.
  expect(next.sentFor("a", { id: "line", nonce: "1", text: "看看\n" })).toEqual([
    { name: "a.png", image: true, size: 9, preview: "data:image/jpeg;base64,AQID", width: 800, height: 600 },
    { name: "b.MD", image: false, size: 4, text: "# 标题" },
    { name: "c.md", image: false, size: 300_000 },
    { name: "d.pdf", image: false, size: 1 },
    { name: "e.txt", image: false, size: 0 },
    { name: "f.csv", image: false, size: 0, text: "中文" },
  ]);
});

test("files that were looked at before are there as soon as their message is", async () => {
  const table = sharedTable<unknown>();
  const sent = createSent(table.open(), undefined, shrink);
  const picture = file("a.png", "x", 9, "image");
  await sent.expect(picture);
  for (let at = 0; at < 201; at++) {
    const kept = sent.remember(`${at}`, { bot: "a", text: "", at }, [picture]);
    // Asked before the write is awaited: with every file looked at already, `remember` adds the
    // record before its first pause.
    expect(sent.sentFor("a", { id: `${at}`, text: "" })?.[0]?.width).toBe(800);
    await kept;
  }
  // The record at 200 is the 201st, so the oldest, "0", leaves the table too.
  expect(table.values.size).toBe(200);
});

test("a message is known by its id, and only without one by its words and time", async () => {
  const former = [{ bot: "a", text: "好", at: 0, items: [{ name: "former" }] }, null];
  const sent = createSent(sharedTable<unknown>().open(), (keep) => keep(former));
  await sent.remember("1", { bot: "a", text: "好", at: 1 * minute }, [file("first", "")]);
  await sent.remember("2", { bot: "a", text: "好", at: 20 * minute }, [file("second", "")]);
  await sent.remember("3", { bot: "a", text: "没有文件", at: 0 }, []);
  // No record has the id "line", so without a nonce only words and time can match.
  const named = (line: { nonce?: string; at?: number }, bot = "a") =>
    sent.sentFor(bot, { id: "line", text: "好", ...line })?.[0]?.name;
  expect([named({ nonce: "1", at: 20 * minute }), named({ nonce: "2", at: 0 })]).toEqual(["first", "second"]);
  // Sent from another device, or by an earlier version.
  expect([named({ nonce: "9", at: 20 * minute }), named({ nonce: "9", at: 1 })]).toEqual([
    undefined,
    "former",
  ]);
  // Minute 12 is 11 from the first and 8 from the second; minute 31 is 11 from the second, beyond
  // the ten allowed.
  expect([named({ at: 12 * minute }), named({ at: 31 * minute }), named({ at: 12 * minute }, "b")]).toEqual([
    "second",
    undefined,
    undefined,
  ]);
});

test("windows that send side by side see each other's records, and keep the latest", async () => {
  const table = sharedTable<unknown>();
  const [one, other] = [createSent(table.open()), createSent(table.open())];
  await Promise.all([one.start(), other.start()]);
  for (let at = 0; at < 101; at++) {
    await one.remember(`a${at}`, { bot: "a", text: "一", at }, [file("a", "")]);
    await other.remember(`b${at}`, { bot: "a", text: "二", at }, [file("b", "")]);
  }
  // 202 records were sent; the two at time 0 had to go.
  expect([table.values.size, one.list().size, other.list().size]).toEqual([200, 200, 200]);
  expect([one.list().has("b100"), table.values.has("a0")]).toEqual([true, false]);
});
