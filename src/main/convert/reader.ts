// The thread that reads a workbook: its bytes come as base64, and what it holds goes back as JSON.
import { Readable } from "node:stream";
import { parentPort, workerData } from "node:worker_threads";
import { createInflateRaw } from "node:zlib";
import type { Conversion } from "../../shared/records.ts";
import { readWorkbook } from "../../shared/workbook/workbook.ts";

const inflate = (packed: Uint8Array) => Readable.from([packed]).pipe(createInflateRaw());

const sheets = await readWorkbook(Buffer.from(workerData, "base64"), inflate);
parentPort?.postMessage(JSON.stringify({ kind: "sheets", sheets } satisfies Conversion));
