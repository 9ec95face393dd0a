/*
 * Answers requests under the favicon scheme with a site's icon, kept in three layers: a map of
 * promises in memory, a JSON file per host, and the web. A request passes the host check, then
 * lookup, which calls resolve for a host not in memory; resolve reads the file and calls fetchIcon
 * only if that has run out. Answers without a picture are kept as well, for a shorter time, so
 * that a page full of links doesn't ask again and again. Old files are cleared once, a minute
 * after the start.
 */
import { mkdir, readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Clock } from "../../shared/clock.ts";
import { faviconService } from "../../shared/defaults.ts";
import { isEndless } from "../../shared/drawing.ts";
import type { Desktop, Resource } from "../desktop/desktop.ts";
import type { Dial } from "../net/dial.ts";
import { bytesWithin, createFetch } from "../net/fetch.ts";
import { isInside, openWeb } from "../net/web.ts";
import { userAgent } from "../preview/preview.ts";
import { faviconScheme } from "./scheme.ts";

interface Picture {
  type: string;
  /** Base64. */
  data: string;
}

/** What is known of a site's icon; without a picture it has none, or couldn't be asked. */
interface FaviconEntry extends Partial<Picture> {
  /**
   * In milliseconds of the given clock; the entry counts only while this lies ahead of now.
   */
  expiresAt: number;
}

/**
 * The failure span is also the line that resolve draws: what has no more than that left isn't
 * written to disk.
 */
const lasts = { hit: 7 * 86_400_000, miss: 86_400_000, failure: 60_000 };
const bytes = { least: 24, most: 256 * 1024 };
const patience = 6_000;
const remembered = 256;
/** A start has better things to do. */
const restsMs = 60_000;

const headers = {
  accept: "image/avif,image/webp,image/png,image/svg+xml,image/*;q=0.8,*/*;q=0.5",
  "user-agent": userAgent,
};

interface FaviconSetting {
  /** The application data folder of this person. */
  data: string;
  dial: Dial;
  clock: Clock;
}

/** Looks up a site's icon: in memory, on disk, then on the web. */
export function favicons({ data, dial, clock }: FaviconSetting): (host: string) => Promise<FaviconEntry> {
  const fetch = createFetch(openWeb(dial));
  const folder = join(data, "favicons");
  /** By host, the one that was asked for last at the end. */
  const known = new Map<string, Promise<FaviconEntry>>();

  /** Null when there is no picture; fails when that can't be said. */
  async function grab(address: string): Promise<Picture | null> {
    const response = await fetch(address, { headers, signal: AbortSignal.timeout(patience) });
    const { ok, status, body } = response;
    // "image/PNG; x=1" becomes "image/png", the form that the checks below compare with.
    const type = response.headers.get("content-type")?.split(";")[0]?.trim().toLowerCase() ?? "";
    if (!ok || !type.startsWith("image/")) {
      await body?.cancel();
      // Too many requests or a server error says nothing about the icon, so it must not count as a
      // miss, which would last a day.
      if (status === 429 || status >= 500) throw new Error(`${status}`);
      return null;
    }
    const picture = await bytesWithin(response, bytes.most);
    if (!picture || picture.length < bytes.least) return null;
    if (type === "image/svg+xml" && isEndless(picture.toString())) return null;
    return { type, data: picture.toString("base64") };
  }

  async function fetchIcon(host: string): Promise<FaviconEntry> {
    const began = clock.now();
    let failed = false;
    // The site itself is asked only when the service gave no picture; a picture from either wins,
    // even after a failure.
    for (const address of [faviconService(host, 64), `https://${host}/favicon.ico`]) {
      const picture = await grab(address).catch(() => {
        failed = true;
        return null;
      });
      if (picture) return { expiresAt: began + lasts.hit, ...picture };
    }
    // One failure is enough for the short span: 503 from the service and 404 from the site give 60
    // seconds, not a day.
    return { expiresAt: began + (failed ? lasts.failure : lasts.miss) };
  }

  async function resolve(host: string): Promise<FaviconEntry> {
    const file = join(folder, `${host}.json`);
    const stored = await readFile(file, "utf8").then(readEntry, () => null);
    if (stored && stored.expiresAt > clock.now()) return stored;
    const entry = await fetchIcon(host);
    const brief = entry.expiresAt - clock.now() <= lasts.failure;
    // After a failure the old picture lives on in memory for that minute, while its file keeps the
    // expiry that has passed, so a new start tries again.
    if (brief) return stored ? { ...stored, expiresAt: entry.expiresAt } : entry;
    await mkdir(folder, { recursive: true })
      .then(() => writeFile(file, JSON.stringify(entry), { mode: 0o600 }))
      .catch(() => {}); // it lives in memory then
    return entry;
  }

  // Keeps the promise and not its result, so requests that come while a fetch runs share it.
  return async function lookup(host) {
    const before = known.get(host);
    const entry = before ?? resolve(host);
    // A Map keeps the order of insertion, so deleting and setting again moves the host to the end,
    // and the first key is the one to drop.
    known.delete(host);
    known.set(host, entry);
    if (known.size > remembered) known.delete(known.keys().next().value ?? "");
    if (!before || (await before).expiresAt > clock.now()) return entry;
    // Several callers may have waited for the same expired entry; only the first removes it, and
    // the others find its successor instead of starting another fetch.
    if (known.get(host) === before) known.delete(host);
    return lookup(host);
  };
}

/** Icons that ran out go, also those of sites that nobody sees again. */
async function dropOld(folder: string, now: number): Promise<void> {
  for (const name of await readdir(folder).catch(() => [])) {
    const file = join(folder, name);
    // A file whose time can't be read counts as written now and stays.
    const written = await stat(file).then(
      ({ mtimeMs }) => mtimeMs,
      () => now,
    );
    if (written + lasts.hit < now) await rm(file, { force: true }).catch(() => {});
  }
}

/**
 * Text that is no JSON or has no expiry gives null and leads to a new fetch; an entry without a
 * usable picture stands as a miss until it expires.
 */
function readEntry(text: string): FaviconEntry | null {
  try {
    const { expiresAt, type, data } = JSON.parse(text);
    if (typeof expiresAt !== "number") return null;
    const picture = typeof type === "string" && type.startsWith("image/") && typeof data === "string";
    return { expiresAt, ...(picture && { type, data }) };
  } catch {
    return null;
  }
}

/** Answers the pages' requests for the icons of sites. */
export function serveFavicons(desktop: Pick<Desktop, "serve">, setting: FaviconSetting): void {
  const { data, clock } = setting;
  const lookup = favicons(setting);
  clock.after(restsMs, () => void dropOld(join(data, "favicons"), clock.now()));
  desktop.serve(faviconScheme, async ({ hostname }): Promise<Resource | null> => {
    const host = hostname.toLowerCase();
    // The host becomes part of a file name, so the pattern admits no slash; names and addresses
    // that isInside recognises are never looked up.
    if (!/^[a-z\d.-]{1,253}$/.test(host) || isInside(host)) return null;
    const { type, data } = await lookup(host);
    if (!type || !data) return null;
    return { type, body: Buffer.from(data, "base64"), headers: { "cache-control": "max-age=86400" } };
  });
}
