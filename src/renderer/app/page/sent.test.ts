import { expect, test } from "vitest";
import type { Attachment } from "../model/attachments.ts";
import type { StoredValue } from "./database.ts";
import { createSent } from "./sent.ts";

function memoryShelf(value?: unknown): StoredValue & { value: unknown } {
  return {
    value,
    async read() {
      return this.value;
    },
    async change(next) {
      this.value = next(this.value);
    },
  };
}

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

const shrink = async () => ({ bytes: new Uint8Array([1, 2, 3]), width: 800, height: 600 });
const minute = 60_000;

test("a message's pictures and short texts are kept for the next page", async () => {
  const shelf = memoryShelf();
  await createSent(shelf, shrink).remember("a", " 看看 ", 5, [
    file("a.png", "x", 9, "image"),
    file("b.MD", "# 标题"),
    file("c.md", "x", 300_000),
    file("d.pdf", "x"),
    { ...file("e.txt", ""), content: Buffer.from([0xff]).toString("base64") },
  ]);
  const next = createSent(shelf, shrink);
  await next.start();
  expect(next.sentFor("a", "看看\n", 5)).toEqual([
    { name: "a.png", image: true, size: 9, preview: "data:image/jpeg;base64,AQID", width: 800, height: 600 },
    { name: "b.MD", image: false, size: 4, text: "# 标题" },
    { name: "c.md", image: false, size: 300_000 },
    { name: "d.pdf", image: false, size: 1 },
    { name: "e.txt", image: false, size: 0 },
  ]);
});

test("of messages with one text the nearest in time counts", async () => {
  const sent = createSent(memoryShelf([{ bot: "a" }, null]));
  await sent.remember("a", "好", 0, [file("1", "")]);
  await sent.remember("a", "好", 20 * minute, [file("2", "")]);
  await sent.remember("a", "没有文件", 0, []);
  const nameAt = (at?: number, bot = "a") => sent.sentFor(bot, "好", at)?.[0]?.name;
  expect([nameAt(9 * minute), nameAt(12 * minute), nameAt(31 * minute), nameAt()]).toEqual([
    "1",
    "2",
    undefined,
    "1",
  ]);
  expect([nameAt(0, "b"), sent.sentFor("a", "没有文件", 0)]).toEqual([undefined, undefined]);
});

test("windows that send side by side keep each other's records", async () => {
  const shelf = memoryShelf();
  const [one, other] = [createSent(shelf), createSent(shelf)];
  await Promise.all([one.start(), other.start()]);
  for (let at = 0; at < 101; at++) {
    await one.remember("a", "一", at, [file(`a${at}`, "")]);
    await other.remember("a", "二", at, [file(`b${at}`, "")]);
  }
  expect(shelf.value).toHaveLength(200);
  expect(shelf.value).toMatchObject({ 0: { text: "一", at: 1 }, 199: { text: "二", at: 100 } });
});
