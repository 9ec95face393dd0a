import { execFile } from "node:child_process";
import { readFile } from "node:fs/promises";
import { setImmediate } from "node:timers/promises";
import { Worker } from "node:worker_threads";
import type { Clock } from "../../shared/clock.ts";
import type { Conversion } from "../../shared/records.ts";
import type { Window } from "../desktop/desktop.ts";
import { markForeign } from "../files/save.ts";
import { type ShellHandlers, Written } from "../handle.ts";
import { createScratch } from "./scratch.ts";

interface ConvertSetting {
  clock: Clock;
  /** The window that the system's own preview belongs to. */
  window(): Window | null;
  /** The script of the thread that reads workbooks. */
  reader: URL;
  /** The Mac's converter of documents; null elsewhere. */
  textutil: string | null;
  /** The Mac's converter of pictures; null elsewhere. */
  sips: string | null;
  /** Where private copies go. */
  folder?: string;
}

const toolTime = 30_000;
const mostOutput = 64 * 1024 * 1024;
/** Of base64; whole groups of four letters. */
const pieceLength = 2 ** 20;

const wordLike = /\.(?:docx?|rtfd?|odt|wordml|webarchive)$/i;
const sheetLike = /\.xls[xm]$/i;
/** As an iPhone takes them; no browser reads these. */
const photoLike = /\.hei[cf]$/i;

/** Makes of a file what a page can draw, or shows it in the system's own preview. */
export function createConvert({
  clock,
  window,
  reader,
  textutil,
  sips,
  folder,
}: ConvertSetting): Pick<ShellHandlers, "convert" | "quickLook"> {
  const place = createScratch(clock, folder);
  return {
    async convert(name, base64) {
      if (sheetLike.test(name)) return readAside(reader, base64, clock);
      if (textutil && wordLike.test(name)) {
        const path = await place(name, Buffer.from(base64, "base64"));
        const args = ["-convert", "html", "-noload", "-nostore", "-stdout", path];
        return { kind: "html", html: withoutScripts(await run(textutil, args)) };
      }
      if (sips && photoLike.test(name)) {
        const path = await place(name, await decoded(base64));
        await run(sips, ["-s", "format", "jpeg", path, "--out", `${path}.jpg`]);
        return { kind: "picture", base64: await readFile(`${path}.jpg`, "base64") };
      }
      return { kind: "none" };
    },
    async quickLook(name, base64) {
      const show = window()?.quickLook;
      if (!show) throw new Error("只有 Mac 能用快速查看");
      const path = await place(name, Buffer.from(base64, "base64"));
      // The system's preview offers to open it.
      await markForeign(path);
      show(path);
    },
  };
}

const run = (program: string, args: string[]): Promise<string> =>
  new Promise((done, fail) => {
    execFile(program, args, { timeout: toolTime, maxBuffer: mostOutput }, (error, out) => {
      if (error) fail(new Error("这份文件转换不了"));
      else done(out);
    });
  });

/** The document without its script elements; one that never ends takes the rest with it. */
function withoutScripts(html: string): string {
  const tags = /<(\/?)script\b[^>]*>?/gi;
  let kept = "";
  let from = 0;
  let inside = false;
  for (const tag of html.matchAll(tags)) {
    const closes = tag[1] === "/";
    if (closes !== inside) continue;
    if (!inside) kept += html.slice(from, tag.index);
    from = tag.index + tag[0].length;
    inside = !inside;
  }
  return inside ? kept : kept + html.slice(from);
}

/** The bytes of a large file, piece by piece: the shell hears others meanwhile. */
async function decoded(base64: string): Promise<Uint8Array<ArrayBuffer>> {
  const bytes = Buffer.from(new ArrayBuffer(Buffer.byteLength(base64, "base64")));
  for (let at = 0; at < base64.length; at += pieceLength) {
    bytes.write(base64.slice(at, at + pieceLength), (at / 4) * 3, "base64");
    await setImmediate();
  }
  return bytes;
}

/** Reads a workbook in a thread of its own: whatever the file does there, the shell goes on. */
async function readAside(reader: URL, base64: string, clock: Clock): Promise<Written<Conversion>> {
  const bytes = await decoded(base64);
  const worker = new Worker(reader, {
    workerData: bytes,
    transferList: [bytes.buffer],
    resourceLimits: { maxOldGenerationSizeMb: 1024 },
  });
  return new Promise<Written<Conversion>>((done, fail) => {
    const refuse = () => fail(new Error("这份表格读不出来"));
    const stopWaiting = clock.after(toolTime, refuse);
    worker.once("message", (json: Uint8Array) => done(new Written(json)));
    worker.once("error", refuse);
    worker.once("exit", () => {
      stopWaiting();
      refuse();
    });
  }).finally(() => void worker.terminate()); // it may be long in one step, which nothing ends
}
