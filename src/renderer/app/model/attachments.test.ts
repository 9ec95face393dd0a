import { expect, test } from "vitest";
import { base64, fromBase64, jpegName, sizeText } from "./attachments.ts";

test("bytes of any length survive base64", () => {
  for (const length of [0, 1, 2, 32_767, 32_768, 70_001]) {
    const bytes = Uint8Array.from({ length }, (_, index) => index * 7);
    expect(base64(bytes)).toBe(Buffer.from(bytes).toString("base64"));
    expect(fromBase64(base64(bytes))).toEqual(bytes);
  }
});

test.each([
  ["IMG_1.HEIC", "IMG_1.jpg"],
  ["a.b.png", "a.b.jpg"],
  ["照片", "照片.jpg"],
  ["照片.", "照片.jpg"],
])("%s becomes %s", (name, jpeg) => {
  expect(jpegName(name)).toBe(jpeg);
});

test.each([
  [1023, "1023 B"],
  [5120, "5.0 KB"],
  [20_480, "20 KB"],
  [1_572_864, "1.5 MB"],
])("%i bytes read %s", (bytes, words) => {
  expect(sizeText(bytes)).toBe(words);
});
