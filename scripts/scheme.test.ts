import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";

const { registerScheme } = await import(String(new URL("scheme.mjs", import.meta.url)));

const folder = mkdtempSync(join(tmpdir(), "halvex-scheme-"));
afterAll(() => rmSync(folder, { recursive: true }));
const description = join(folder, "Contents/Info.plist");
const before = '<plist version="1.0">\n<dict>\n<key>a</key><dict></dict>\n</dict>\n</plist>\n';

test("the fetched toolkit takes the application's links, and stays as it was where the system doesn't let it", () => {
  vi.spyOn(process.stdout, "write").mockReturnValue(true);
  mkdirSync(join(folder, "Contents"));
  writeFileSync(description, before);
  registerScheme(folder, { codesign: "true", lsregister: "false" });
  expect(readFileSync(description, "utf8")).toBe(before);
  for (const _ of ["first start", "next start"])
    registerScheme(folder, { codesign: "true", lsregister: "true" });
  const after = readFileSync(description, "utf8");
  expect(after).toMatch(/<string>halvexbot<\/string><\/array><\/dict><\/array><\/dict>\n<\/plist>\n$/);
  expect(after.match(/halvexbot/g)).toHaveLength(1);
});
