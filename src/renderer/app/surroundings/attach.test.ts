import { expect, test } from "vitest";
import { captureFile, prepare } from "./attach.ts";

const mib = 1024 * 1024;
const bytes = new Uint8Array([1, 2, 3]);
const jpeg = async () => ({ bytes, width: 4000, height: 3000 });
const undecodable = async () => undefined;
const file = (size: number, name: string, type: string) => new File([new Uint8Array(size)], name, { type });
const made = (size: number, name: string, type = "", encode: Parameters<typeof prepare>[2] = undecodable) =>
  prepare(file(size, name, type), "file", encode, () => "id");

test.each([
  [
    "a small file",
    () => made(3, "a.txt", "text/plain"),
    { type: "file", mimeType: "text/plain", content: "AAAA", size: 3 },
  ],
  ["a nameless file", () => made(3, ""), { name: "文件", mimeType: "application/octet-stream" }],
  [
    "a nameless picture",
    () => made(3, "", "image/png"),
    { name: "图片.png", type: "image", content: "AAAA" },
  ],
  [
    "a large photo",
    () => made(6 * mib, "a.png", "image/png", jpeg),
    { name: "a.jpg", content: "AQID", size: 3 },
  ],
  ["a small HEIC", () => made(3, "a.heic", "image/HEIC", jpeg), { name: "a.jpg", mimeType: "image/jpeg" }],
])("%s travels in the message", async (_, attach, expected) => {
  const attachment = await attach();
  expect(attachment).toMatchObject({ id: "id", origin: "file", ...expected });
  expect(attachment).not.toHaveProperty("blob");
});

test("a long screenshot keeps its width, for its words could not be read else, unless it is too large so", async () => {
  const long = (whole: number) => async (_: File, longest: number) => ({
    bytes: new Uint8Array(longest === Number.POSITIVE_INFINITY ? whole : 3),
    width: 1170,
    height: 9000,
  });
  expect((await made(6 * mib, "a.png", "image/png", long(4 * mib))).size).toBe(4 * mib);
  expect((await made(6 * mib, "a.png", "image/png", long(6 * mib))).size).toBe(3);
});

test("a file over 6 MiB is uploaded", async () => {
  expect((await made(6 * mib, "a.pdf")).blob).toBeUndefined();
  const large = await made(6 * mib + 1, "a.pdf");
  expect(large).toMatchObject({ content: "", size: 6 * mib + 1, blob: expect.any(File) });
});

test.each([
  ["an archive that is too large", () => made(100 * mib + 1, "a.zip"), "「a.zip」超过 100 MB 了，传不上去"],
  [
    "a picture that can't be made smaller",
    () => made(6 * mib, "a.png", "image/png"),
    "「a.png」太大了，也没法压缩",
  ],
])("%s is refused", async (_, attach, message) => {
  await expect(attach()).rejects.toThrow(message);
});

test("a screen capture becomes a file", async () => {
  const capture = { name: "截屏.png", mimeType: "image/png", content: "AQID", size: 3, allowed: true };
  const captured = captureFile(capture);
  expect([captured.name, captured.type, captured.size]).toEqual(["截屏.png", "image/png", 3]);
  expect(new Uint8Array(await captured.arrayBuffer())).toEqual(bytes);
});
