/*
 * Tests conversion, preview and file naming with substitute programs and a clock that moves only
 * when told. Each start makes a temporary folder, removed when the test finishes, and returns the
 * handlers with the tools, the clock and the list of previewed paths. A test makes a tool fail by
 * telling it so between two calls.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, statSync } from "node:fs";
import { tmpdir } from "node:os";
import { basename, dirname, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { standIns } from "../../../dev/tools/tools.ts";
import { until } from "../../../test/until.ts";
import { heldClock } from "../../renderer/demo/world/held-clock.ts";
import type { Window } from "../desktop/desktop.ts";
import { createConvert } from "./convert.ts";
import { safeName } from "./scratch.ts";

const base64 = (text: string) => Buffer.from(text).toString("base64");

function start({ mac = true } = {}) {
  const folder = mkdtempSync(join(tmpdir(), "halvex-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const tools = standIns(join(folder, "tools"));
  const clock = heldClock(0);
  const shown: string[] = [];
  // A null quickLook is how a window says that its system has no such preview.
  const window = { quickLook: mac ? (path: string) => shown.push(path) : null } as Partial<Window> as Window;
  const requests = createConvert({
    clock,
    folder,
    window: () => window,
    reader: new URL("file:///nowhere.js"),
    textutil: mac ? tools.path("textutil") : null,
    sips: mac ? tools.path("sips") : null,
  });
  return { ...requests, tools, clock, shown };
}

test("a Mac makes a document into HTML without scripts", async () => {
  const { convert, tools } = start();
  // The last script never closes, so 四 is dropped with it; the pattern below ends right after 三 to
  // prove that.
  const text = "一<SCRIPT src=x>\n偷</script >二<script>a</script>三<script>四";
  expect(await convert("报告.DOCX", base64(text))).toEqual({
    kind: "html",
    html: expect.stringMatching(/<p class="p1">一二三$/),
  });
  // The tool's own reason is not passed on: the caller gets one fixed message.
  tools.play("textutil", { fail: "damaged" });
  await expect(convert("报告.docx", base64(text))).rejects.toThrow("这份文件转换不了");
  expect(await convert("旧.xls", "")).toEqual({ kind: "none" });
  expect(await start({ mac: false }).convert("报告.docx", base64(text))).toEqual({ kind: "none" });
});

test("a Mac makes a photo of an iPhone into one that every browser shows", async () => {
  const { convert, tools } = start();
  expect(await convert("IMG_1.HEIC", base64("照片"))).toEqual({ kind: "picture", base64: base64("照片") });
  tools.play("sips", { fail: "damaged" });
  await expect(convert("IMG_1.heic", "")).rejects.toThrow("这份文件转换不了");
  expect(await start({ mac: false }).convert("IMG_1.heic", "")).toEqual({ kind: "none" });
});

test("a copy for the system's preview is the person's alone, and goes after half an hour", async () => {
  const { quickLook, shown, clock } = start();
  await quickLook("../a/报告?.key", base64("内容"));
  // The same name again must get a folder of its own, or it would overwrite the first copy.
  await quickLook("../a/报告?.key", base64("内容"));
  const [path = "", other = ""] = shown;
  expect(basename(path)).toBe("报告_.key");
  expect(other).not.toBe(path);
  expect(readFileSync(path, "utf8")).toBe("内容");
  // The mask leaves the permission bits and drops those for the file type.
  expect([statSync(path).mode & 0o777, statSync(dirname(path)).mode & 0o777]).toEqual([0o600, 0o700]);
  // Exactly the time that a copy is kept; one minute less would leave both in place.
  clock.pass(30 * 60_000);
  // Removal goes on in the background after the timer fires, so the check repeats until both are
  // gone.
  await until(() => expect([path, other].some(existsSync)).toBe(false));
  await expect(start({ mac: false }).quickLook("a.key", "")).rejects.toThrow("只有 Mac 能用快速查看");
});

// Names are held to 160 UTF-16 units and 255 bytes of UTF-8. 83 of 长 take 249 bytes and .docx 5
// more, 254 in all; another would make 257. 63 emoji of 4 bytes take 252, and a 64th would make
// 256.
test.each([
  ["", "文件"],
  ["..", "文件"],
  ["???", "_"],
  ["a/b:c.txt", "b_c.txt"],
  [`图.png${"\u00a0".repeat(80)}\u202e.command`, "图.png .command"],
  ["a".repeat(300), "a".repeat(160)],
  [`${"长".repeat(300)}.docx`, `${"长".repeat(83)}.docx`],
  ["😀".repeat(100), "😀".repeat(63)],
])("%s is kept as %s", (name, kept) => {
  expect(safeName(name)).toBe(kept);
});
