/*
 * Checks the functions that prepare a message's parts: cutting text and tables, sizing, naming,
 * reactions, reading and saving files, pairing them with what was sent, and listing apps. Growing
 * text is replayed prefix by prefix through one stateful cutter or reader, whose last answer must
 * hold as if the text had come whole. File access runs against small fake hosts that record their
 * calls. Loaded addresses are kept in a module, so cases that load a file need keys of their own.
 */
import { expect, test, vi } from "vitest";
import { base64 } from "../../app/model/attachments.ts";
import type { BotLine, UserLine } from "../../app/model/lines.ts";
import type { ReactionChip } from "../../app/model/reactions.ts";
import type { PageAccess } from "../kit/page.ts";
import { accessOf } from "./access.ts";
import { appsOf } from "./apps.ts";
import { clock, pictureBox, stripWidth, tileWidth, videoBox } from "./boxes.ts";
import { fileOf } from "./bytes.ts";
import { chipsWidth, nextChips, still } from "./chips.ts";
import { runsOf } from "./LongText.tsx";
import { assetUrl } from "./media.ts";
import { bandOf, inboundName, kindOf, mimeOf } from "./names.ts";
import { createMessageReader } from "./pieces.ts";
import {
  columnMarks,
  createCutter,
  csvOf,
  headOf,
  numericColumns,
  segments,
  tableCells,
} from "./segments.ts";
import { attachmentsOf, partsOf, visualsOf } from "./visuals.ts";

const table = "| a | b |\n| --- | ---: |\n| 1 | 2 |";

test.each([
  ["lines", `${"字".repeat(90)}\n\n`, /\n$/],
  ["sentences", `${"字".repeat(90)}。`, /。$/],
  ["nothing but faces", "😀", /^(?:😀)+$/u],
])("a text without measure, of %s, falls into parts that hold all of it", (_, piece, end) => {
  const text = piece.repeat(2000);
  const runs = runsOf(text);
  // Comparing with a boolean keeps a failure from printing texts of up to 184,000 characters.
  expect(runs.join("") === text).toBe(true);
  // Collects the offending runs, so a failure shows them. The length counts UTF-16 units, two to a
  // face, and under the u flag a run that ends in half a face does not match.
  expect(runs.filter((run) => run.length > 4000 || !end.test(run))).toEqual([]);
});

// A fence closes only with its own sign and at least its own length, so neither ~~~ nor three
// backticks end the outer block. Backticks that close on the same line are code in a line, and the
// table below them counts. List items cut off from their parent by a table lose their indent.
test.each([
  ["a table between texts", `上\n${table}\n\n下`, ["上", table, "下"]],
  ["a table in code", `\`\`\`\n${table}\n~~~\n\`\`\``, [`\`\`\`\n${table}\n~~~\n\`\`\``]],
  ["code that never ends", `~~~\n\n${table}`, [`~~~\n\n${table}`]],
  [
    "a table in code in code",
    `\`\`\`\`md\n\`\`\`\n${table}\n\`\`\`\n\`\`\`\``,
    [`\`\`\`\`md\n\`\`\`\n${table}\n\`\`\`\n\`\`\`\``],
  ],
  ["a table behind code in a line", `\`\`\`a\`\`\`\n${table}`, ["```a```", table]],
  [
    "a table in a list",
    `- a\n  - b\n${table}\n\n  - c\n  - d\n- e\n  - f`,
    ["- a\n  - b", table, "- c\n- d\n- e\n  - f"],
  ],
  ["a rule of dashes under a bar", "a | b\n---\nc | d\ne", ["a | b\n---\nc | d", "e"]],
  ["nothing but blank lines", "\n \n", []],
])("cuts %s", (_, text, pieces) => {
  expect(segments(text).map((piece) => piece.text)).toEqual(pieces);
  const cut = createCutter();
  // Feeds each shorter beginning as live text; the whole text comes only in the next call, which
  // must equal a fresh cut whatever the cutter kept from before.
  for (let end = 0; end < text.length; end++) cut(text.slice(0, end), true);
  expect(cut(text)).toEqual(segments(text));
});

test("texts and tables of a message share what one of them defines", () => {
  const read = createMessageReader();
  const message = `甲[^a]见[乙][l]\n\n| 丙[^b] |\n| --- |\n| 1 |\n\n[^a]: 一\n\n[^b]: 二\n\n[l]: https://a.cn`;
  // Steps of three characters leave the reader in the middle of brackets, rules and definitions
  // before the finished text arrives.
  for (let end = 0; end < message.length; end += 3) read(message.slice(0, end), true);
  const { pieces, references } = read(message, false);
  expect(references.links.get("l")?.href).toBe("https://a.cn");
  expect([...references.notes.keys()]).toEqual(["a", "b"]);
  // The table yields false, as it has no notes of its own. The last text holds nothing but
  // definitions and is kept because both footnotes stand below it.
  expect(pieces.map((piece) => piece.kind === "text" && piece.notes.length)).toEqual([0, false, 2]);
  // Without footnotes, a text of mere definitions beside a table has nothing to draw and drops
  // out, which leaves the table alone.
  expect(read("| a |\n| --- |\n\n[l]: https://a.cn", false).pieces).toHaveLength(1);
});

test.each([table, "| 航司 | 价格 |\n|:--|-:|\n| 国航 | 800 |"])(
  "never shows the beginning of a table as text, nor half a table: %j",
  (table) => {
    const cut = createCutter();
    const text = `上\n\n${table}`;
    const shown = Array.from(text, (_, end) => cut(text.slice(0, end + 1), true));
    // Pieces from every prefix go into one set, so a single moment in which a bar or a header row
    // showed as text would add a second entry.
    expect(
      new Set(
        shown.flatMap((pieces) => pieces.flatMap((piece) => (piece.kind === "text" ? piece.text : []))),
      ),
    ).toEqual(new Set(["上"]));
    const tables = shown.map((pieces) => pieces.filter(({ kind }) => kind === "table").length);
    // Counts that are already sorted never fall: a table, once shown, does not vanish while its
    // rows grow. Sorting as strings is enough for counts below ten.
    expect(tables).toEqual(tables.toSorted());
    expect(shown.at(-1)).toEqual(segments(text));
  },
);

test("knows a table's columns", () => {
  const cells = tableCells(
    "| 名称 | **价格** | 说明 | 备注 |\n|--|--|--|--|\n| a \\| b | ¥1,200 | 一段超过十四个字的说明文字在这里 | |\n| c | 35% | n/a | |\n| d | n/a | | |",
  );
  expect(cells[1]![0]).toBe("a | b");
  // The n/a in the price column does not keep it from being numeric, while the last column, which
  // has only empty cells, is not numeric.
  expect(numericColumns(cells)).toEqual([false, true, false, false]);
  expect(columnMarks(cells)).toEqual(["short", "numeric short", "", "short"]);
  // Thirteen columns give twelve marks, so a caller must expect columns without one.
  expect(columnMarks([Array(13).fill("1"), Array(13).fill("1")])).toHaveLength(12);
  expect(headOf(cells)).toBe("名称、价格、说明…");
  expect(csvOf([["a,b", 'c"d', "e"]])).toBe('"a,b","c""d",e');
});

test("gives pictures and videos their size", () => {
  expect(pictureBox({ width: 4000, height: 1000 })).toEqual({ width: 288, height: 72 });
  // At a height of 320 the true width would be 32, but the box stays 80 wide, so very narrow
  // pictures do not keep their proportions.
  expect(pictureBox({ width: 100, height: 1000 })).toEqual({ width: 80, height: 320 });
  expect([tileWidth({ width: 1, height: 9 }), tileWidth(), stripWidth({ width: 9, height: 1 })]).toEqual([
    120, 180, 240,
  ]);
  expect(videoBox({ width: 1, height: 9 })).toEqual({ width: 160, height: 320 });
  // Seconds are rounded before they are split, so 59.6 becomes 1:00 and not 0:60. Hours stay in
  // the minutes, and an endless length gives no text.
  expect([75, 59.6, 3600, Number.POSITIVE_INFINITY].map(clock)).toEqual(["1:15", "1:00", "60:00", ""]);
});

test("tells from a name what a file is", () => {
  expect([kindOf("报告.PDF"), kindOf("说明"), bandOf("报告.PDF"), bandOf("说明")]).toEqual([
    "PDF 文件",
    "文件",
    "#E5534B",
    undefined,
  ]);
  // Endings are looked up in a Map, so a name such as constructor finds no inherited property and
  // falls back to image/png.
  expect([mimeOf("a.MOV"), mimeOf("constructor"), mimeOf("a.constructor")]).toEqual([
    "video/quicktime",
    "image/png",
    "image/png",
  ]);
  expect(inboundName("media://inbound/scan---0aee1ff2-90ab-4def-8123-4567890abcde.png")).toBe("scan.png");
});

const chip = (emoji: string, count = 1): ReactionChip => ({ emoji, count, mine: false, names: [] });

test("lets reactions arrive, grow and leave", () => {
  const phases = (chips: ReturnType<typeof nextChips>) =>
    chips.map((one) => `${one.chip.emoji} ${one.phase}`);
  const first = still([chip("a"), chip("b")]);
  // The function passed in picks which newcomers pop: c does, d is simply there. A chip that is
  // gone keeps its place as exit, and a higher count bumps.
  const next = nextChips(first, [chip("b", 2), chip("c"), chip("d")], (emoji) => emoji === "c");
  expect(phases(next)).toEqual(["a exit", "b bump", "c pop", "d idle"]);
  // Here a comes back while it is still leaving and turns idle again, without a second entry.
  expect(phases(nextChips(next, [chip("a")], () => false))).toEqual(["a idle", "b exit", "c exit", "d exit"]);
  // A count of one takes 30 and a count of ten 52, with a gap of 4 between the two chips.
  expect(chipsWidth([chip("a"), chip("b", 10)])).toBe(30 + 4 + 52);
});

/**
 * Marked as a video, so assetUrl skips the decoding it asks of pictures, and a single byte will do
 * as content.
 */
const video = { name: "图.webm", image: false, video: true as const };

test("reads a file once, and never takes another chat's for it", async () => {
  const read = vi.fn(async () => base64(new Uint8Array([1])));
  const [one, same, other] = await Promise.all(
    ["a|1", "a|1", "b|1"].map((home) => assetUrl(video, home, read)),
  );
  expect(one).toBe(same);
  expect(other).not.toBe(one);
  // Three requests make two reads: the two for a|1 share one key and one load, while b|1 has the
  // same file name under another key.
  expect(read).toHaveBeenCalledTimes(2);

  // A failed load must not be kept under its key, or the second request would fail as well. Only
  // the next read is rejected.
  read.mockRejectedValueOnce(new Error("没取到"));
  await expect(assetUrl(video, "c|1", read)).rejects.toThrow();
  await expect(assetUrl(video, "c|1", read)).resolves.toMatch(/^blob:/);
});

test("reads a room's files with the session of who sent them", async () => {
  const host = {
    call: vi.fn(async () => ({ artifacts: [{ id: "7", title: "图.png" }] })),
    read: vi.fn(async () => ""),
    save: vi.fn(async () => "saved"),
  };
  const page = { host } as unknown as PageAccess;
  const line: BotLine = { id: "1", role: "bot", text: "", files: [], speaker: "mia" };
  const access = accessOf(page, "room:g1", line);
  expect(accessOf(page, "room:g1", line)).toBe(access);
  // A known artifactId goes straight to the host. The save below has only a name, so its id 7
  // comes from the list of artifacts, matched by title.
  await access.read({ name: "a", image: false, artifactId: "3" });
  await access.onSave({ name: "图.png", image: true });
  expect(host.read).toHaveBeenCalledWith("agent:mia:group-g1", "3");
  expect(host.save).toHaveBeenCalledWith("agent:mia:group-g1", "7", "图.png");
  await expect(accessOf(page, "mia", { ...line }).read({ name: "a", image: false })).rejects.toThrow(
    "没找到这个文件",
  );
});

/**
 * Without the added id these read p1.png and p2.png, which is no name used below, so a match
 * cannot rest on the name.
 */
const refs = [1, 2].map(
  (number) => `media://inbound/p${number}---0000000${number}-aaaa-4bbb-8ccc-00000000000${number}.png`,
);
const sent = {
  name: "a.png",
  image: true,
  size: 9,
  preview: "data:image/jpeg;base64,/9j/",
  width: 3,
  height: 2,
};

test("matches the files of a message with what was sent", () => {
  const names = ["图片", "a.png", "a.png", "b.heic"];
  const files = attachmentsOf(names, [
    { ...sent, size: 1 },
    { ...sent, size: 2 },
    { ...sent, name: "c.gif", size: 3 },
  ]);
  // Each sent file is used once: 图片 takes the first a.png, the next name the second, and the third
  // finds none left. b.heic does not take c.gif's size, but its ending still makes it a picture.
  expect(files.map(({ size, image }) => [size, image])).toEqual([
    [1, true],
    [2, true],
    [undefined, true],
    [undefined, true],
  ]);

  const long = { name: "我的 视频.mov", image: false, size: 7 };
  const film = "media://inbound/我的_视频---00000001-aaaa-4bbb-8ccc-000000000001.mov";
  // A space and an underscore count as the same here, and the name as it was sent is the one
  // shown.
  expect(attachmentsOf(["我的_视频.mov"], [long])).toMatchObject([{ name: "我的 视频.mov", size: 7 }]);
  expect(
    partsOf({ id: "0", role: "user", text: "", files: ["我的_视频.mov"], inbound: [film] }, [long]).files,
  ).toEqual([]);

  const line: UserLine = {
    id: "1",
    role: "user",
    text: "",
    files: ["a.png", "b.pdf"],
    inbound: refs.slice(0, 1),
  };
  expect(partsOf(line, [sent])).toMatchObject({
    pictures: [{ ref: refs[0] }],
    remote: [],
    files: [{ name: "b.pdf" }],
  });
  // With nothing known of what was sent, the reference is left to be fetched. It goes to a.png
  // although that stands second, as b.pdf is no picture.
  expect(partsOf({ ...line, files: ["b.pdf", "a.png"] })).toMatchObject({
    pictures: [],
    remote: [refs[0]],
    names: ["a.png"],
    files: [{ name: "b.pdf" }],
  });
});

test("files stand in the order in which they were sent", () => {
  const sent = ["一.txt", "二.zip", "三.md"].map((name) => ({ name, image: false, size: 1 }));
  const line: UserLine = { id: "1", role: "user", text: "", files: ["二.zip", "一.txt", "三.md"] };
  expect(partsOf(line, sent).files.map(({ name }) => name)).toEqual(["一.txt", "二.zip", "三.md"]);
  // Two may have one name.
  const inbound = [1, 2].map((at) => `media://inbound/报_表---0000000${at}-aaaa-4bbb-8ccc-000000000001.xlsx`);
  // Equal names take the references in turn, so neither file gets the other's bytes or the same
  // ones twice.
  expect(
    partsOf({ ...line, files: ["报 表.xlsx", "报 表.xlsx"], inbound }).files.map(({ ref }) => ref),
  ).toEqual(inbound);
});

test("hands on the whole picture, named as what it is", async () => {
  const gif = base64(new TextEncoder().encode("GIF89a, and more than the little preview"));
  const saveBytes = vi.fn();
  const page = {
    host: { inbound: async () => gif, saveBytes },
    sent: { of: () => undefined },
  } as unknown as PageAccess;
  const line: UserLine = { id: "1", role: "user", text: "", files: ["a.png"], inbound: refs.slice(0, 1) };
  const [item] = visualsOf(page, "mia", line, () => []);
  await item!.save!();
  // The ending follows the bytes: they begin as a GIF, so a.png is saved as a.gif.
  expect(saveBytes).toHaveBeenCalledWith("a.gif", gif);
  expect(fileOf("b.JPEG", "/9j/4AAQ", "image/png")).toMatchObject({ name: "b.JPEG", mimeType: "image/jpeg" });
  expect(fileOf("c.svg", btoa("<svg/>"), "image/svg+xml")).toMatchObject({
    name: "c.svg",
    mimeType: "image/svg+xml",
  });
});

test("lists the connected apps without secrets", () => {
  const answer = {
    catalog: [{ id: "notion", name: "Notion" }],
    connections: [
      { id: "notion", name: "x", state: "connected" },
      { id: "other", name: "另一个", state: "needs_reauth" },
      { id: "secret-1", name: "密钥" },
      { id: "y", kind: "secret" },
      { id: "z" },
    ],
  };
  // The catalog's name wins over the connection's own, and an entry without any name shows its id.
  // An app that needs a new login stays listed, while both secret entries drop out.
  expect(appsOf(answer).map(({ name }) => name)).toEqual(["Notion", "另一个", "z"]);
});
