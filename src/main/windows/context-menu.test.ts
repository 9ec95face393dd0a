/*
 * Checks three parts of the right-button menu without opening a window: the labels contextMenu
 * builds, the file names proposedName derives and the bytes mediaAt brings back. Each table row
 * overrides a few fields of one blank spot, so it shows only what matters to its case. No item is
 * run: the menu rows compare labels and the enabled state, and the actions handed in do nothing.
 */
import { expect, test } from "vitest";
import type { Spot } from "../desktop/desktop.ts";
import { contextMenu } from "./context-menu.ts";
import { mediaAt, proposedName } from "./media.ts";

const nothing: Spot = {
  link: "",
  media: null,
  source: "",
  alt: "",
  title: "",
  selection: "",
  editable: false,
  can: { undo: false, redo: false, cut: false, copy: false, paste: true, selectAll: true },
  misspelt: "",
  suggestions: [],
  copyPicture() {},
  correct() {},
  learn() {},
  // Answers the same data address whatever it is asked for; the blob row further down gets its
  // type and its text from here, not from fetch.
  read: async () => "data:video/webm;base64,YWI=",
  popUp() {},
};

/**
 * The edit group as the blank spot's `can` yields it: parentheses mark a disabled item, a hyphen a
 * separator.
 */
const editing = ["(撤销)", "(重做)", "-", "(剪切)", "(复制)", "粘贴", "全选"];

test.each<[string, Partial<Spot>, string[]]>([
  ["an empty spot", { selection: " \n" }, []],
  ["selected text", { selection: "a" }, ["复制"]],
  ["a link of another scheme", { link: "javascript:alert(1)" }, []],
  [
    "a linked picture",
    { link: "HTTPS://a.b", media: "image", source: "https://a.b/c.png" },
    ["打开链接", "复制链接地址", "-", "复制图片", "存储图片…", "复制图片地址"],
  ],
  ["a site's icon", { media: "image", source: "halvex-favicon://a.b/" }, []],
  ["a video", { media: "video", source: "blob:x" }, ["存储视频…"]],
  [
    "a misspelt word",
    { editable: true, misspelt: "teh", suggestions: ["the", "ten", "tea", "eh", "tech", "meh"] },
    ["the", "ten", "tea", "eh", "tech", "学习拼写", "-", ...editing],
  ],
  [
    "a misspelt word without a better one",
    { editable: true, misspelt: "teh" },
    ["学习拼写", "-", ...editing],
  ],
])("the menu of %s", (_, spot, labels) => {
  const items = contextMenu({ ...nothing, ...spot }, { browse() {}, copy() {}, save() {} });
  expect(
    items.map((item) =>
      item === "separator" ? "-" : item.enabled === false ? `(${item.label})` : item.label,
    ),
  ).toEqual(labels);
});

// The 200 letters exceed the limit of 120, so the general name steps in. A known ending such as
// .JPG stays even when the type disagrees, while .exe is not one and gets .png appended. An
// unlisted type falls back to mp4 for a video.
test.each<[Partial<Spot>, string, string]>([
  [{ media: "image", alt: "a".repeat(200) }, "image/png", "图片.png"],
  [{ media: "image", alt: "photo.JPG" }, "image/png", "photo.JPG"],
  [{ media: "image", alt: " ", title: "a/b: c" }, "image/jpeg", "a_b_ c.jpg"],
  [{ media: "image", alt: "report\u202Egnp.exe" }, "", "reportgnp.exe.png"],
  [{ media: "image", alt: "two  gaps" }, "", "图片.png"],
  [{ media: "video" }, "video/quicktime", "视频.mov"],
  [{ media: "video" }, "video/x", "视频.mp4"],
])("%o is stored as %s", (spot, type, name) => {
  expect(proposedName({ ...nothing, ...spot }, type)).toBe(name);
});

test.each([
  ["data:image/svg+xml;charset=utf-8,%3Csvg%E4%BD%A0", "image/svg+xml", "<svg你"],
  ["data:,a%2Cb", "application/octet-stream", "a,b"],
  ["blob:https://x/1", "video/webm", "ab"],
  ["https://a.b/c", "image/png", "web"],
  ["https://a.b/missing", null, null],
  ["file:///etc/passwd", null, null],
])("the bytes behind %s", async (source, type, text) => {
  // The parameter after the semicolon shows that only the bare type is kept. The file: address
  // never gets here: mediaAt takes it for a data address, which it isn't, and answers null.
  const found = await mediaAt({ ...nothing, source }, async (url) =>
    url.endsWith("missing")
      ? new Response("", { status: 404 })
      : new Response("web", { headers: { "content-type": "image/png; x=y" } }),
  );
  expect(found && [found.type, Buffer.from(found.bytes).toString()]).toEqual(type && [type, text]);
});
