/*
 * Runs the icon lookup against a local web server that plays both the public service and the
 * sites. Each start() builds a new lookup with its own held clock but on the same data folder, so
 * a second start shows what the disk kept, not what memory held. The `asked` list records who was
 * contacted, which lets the tests tell a stored answer from a new request.
 */
import { mkdtempSync, readdirSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { startWeb } from "../../../test/fixtures/web.ts";
import { heldClock } from "../../renderer/demo/world/held-clock.ts";
import type { Resource } from "../desktop/desktop.ts";
import { serveFavicons } from "./favicon.ts";

const day = 86_400_000;
const icon = Buffer.alloc(100, "i");

let data: string;
let web: Awaited<ReturnType<typeof startWeb>>;
/** What the public service answers, and what the sites themselves do. */
let answers: { service: [status: number, body?: Buffer]; site: [status: number, body?: Buffer] };
let asked: string[];

beforeEach(async () => {
  data = mkdtempSync(join(tmpdir(), "halvex-favicon-"));
  asked = [];
  answers = { service: [404], site: [200, icon] };
  web = await startWeb(({ headers: { host = "" }, url = "" }, response) => {
    const site = url === "/favicon.ico";
    const [status, body] = site ? answers.site : answers.service;
    asked.push(site ? host : "service");
    // The odd type checks that case and parameters are dropped: the page gets "image/png".
    response.writeHead(status, { "content-type": "image/PNG; x=1" }).end(body);
  });
});
afterEach(async () => {
  await web.stop();
  rmSync(data, { recursive: true });
});

/** The application as it starts at that moment. */
function start(now = 0) {
  const clock = heldClock(now);
  let answer: (url: URL) => Promise<Resource | null> = async () => null;
  const serve = (_: string, run: typeof answer) => {
    answer = run;
  };
  serveFavicons({ serve }, { data, dial: web.dial, clock });
  return { clock, ask: (host: string) => answer(new URL(`halvex-favicon://${host}/`)) };
}

test("a site's icon is fetched once and kept for a week", async () => {
  const { ask } = start();
  const drawn = { type: "image/png", body: icon, headers: { "cache-control": "max-age=86400" } };
  // Both spellings come down to one host and share one pending lookup, so only two requests are
  // made.
  expect(await Promise.all([ask("A.example"), ask("a.example")])).toEqual([drawn, drawn]);
  expect(await start(7 * day - 1).ask("a.example")).toEqual(drawn);
  expect(asked).toEqual(["service", "a.example"]);
  // The icon was fetched at time 0 and expires at 7 days, so this start asks service and site
  // again.
  expect(await start(7 * day + 1000).ask("a.example")).toEqual(drawn);
  expect(asked).toHaveLength(4);
});

test("a failed attempt leaves the old icon, a site without one loses it", async () => {
  await start().ask("a.example");
  answers = { service: [503], site: [503] };
  const { ask, clock } = start(8 * day);
  expect(await ask("a.example")).toHaveProperty("body", icon);
  answers = { service: [404], site: [404] };
  // Still within the minute that a failure lasts, so the 404 answers aren't seen yet.
  expect(await ask("a.example")).toHaveProperty("body", icon);
  clock.pass(61_000);
  expect(await ask("a.example")).toBeNull();
  // The miss was written to disk and holds for a day, so the count stays at three rounds of two
  // requests.
  expect(await start(8 * day + 120_000).ask("a.example")).toBeNull();
  expect(asked).toHaveLength(6);
});

test("what is no icon is none, and some hosts are never asked", async () => {
  const { ask } = start();
  // One byte count lies under the least of 24, the other a single byte over the most.
  for (const size of [20, 256 * 1024 + 1]) {
    answers.site = [200, Buffer.alloc(size)];
    expect(await ask(`of-${size}.example`)).toBeNull();
  }
  asked = [];
  for (const host of ["a_b.example", "[2001:db8::1]", "192.168.0.1", "nas.local", "router"])
    expect(await ask(host)).toBeNull();
  expect(asked).toEqual([]);
  expect(readdirSync(join(data, "favicons"))).toHaveLength(2);
});
