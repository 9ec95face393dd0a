/*
 * Finds the file that a page's URL names within a folder, and holds the script that hands an
 * Escape to the page.
 */
import { readFile } from "node:fs/promises";
import { extname, join, normalize, sep } from "node:path";
import type { Resource } from "./desktop.ts";

const types: Record<string, string> = {
  ".css": "text/css; charset=utf-8",
  ".gif": "image/gif",
  ".html": "text/html; charset=utf-8",
  ".jpg": "image/jpeg",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json",
  ".map": "application/json",
  ".mp3": "audio/mpeg",
  ".mp4": "video/mp4",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".wasm": "application/wasm",
  ".webm": "video/webm",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
};

/** A file of the built window pages. */
export async function readPage(folder: string, url: URL): Promise<Resource | null> {
  try {
    // Decoded before it is normalized, so `/..%2fa` under `/app` comes out as `/a` and fails the
    // check below.
    const path = normalize(join(folder, decodeURIComponent(url.pathname)));
    // The separator at the end keeps `/app2` from passing for `/app`.
    if (!path.startsWith(normalize(folder + sep))) return null;
    return { type: types[extname(path)] ?? "application/octet-stream", body: await readFile(path) };
  } catch {
    // A missing file, a folder and a malformed escape all end here.
    return null;
  }
}

/** Has the page take an Escape that was pressed in a document that it shows. */
export const escapeScript = `
document.activeElement?.blur();
document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true }));`;
