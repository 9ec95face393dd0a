// The thread that reads a workbook; what it holds goes back as the bytes of its JSON.
import { Readable } from "node:stream";
import { parentPort, workerData } from "node:worker_threads";
import { createInflateRaw } from "node:zlib";
import type { Conversion } from "../../shared/records.ts";
import { sheetTexts } from "../../shared/workbook/csv.ts";
import { readWorkbook } from "../../shared/workbook/workbook.ts";

const inflate = (packed: Uint8Array) => Readable.from([packed]).pipe(createInflateRaw());

const sheets = sheetTexts(await readWorkbook(workerData, inflate));
const json = new TextEncoder().encode(JSON.stringify({ kind: "sheets", sheets } satisfies Conversion));
parentPort?.postMessage(json, [json.buffer]);
