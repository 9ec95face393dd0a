/*
 * Tests link previews from the inside out. Parsing, decoding and the check of hosts are called
 * directly with made-up input. The later tests send whole previews through a local web server that
 * notes each request, with a clock that moves only when told to. The helper that starts the server
 * also leaves behind how to stop it, which runs after each test.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { afterEach, expect, test } from "vitest";
import { startWeb } from "../../../test/fixtures/web.ts";
import { heldClock } from "../../renderer/demo/world/held-clock.ts";
import { isInside } from "../net/web.ts";
import { createPreview } from "./preview.ts";
import { decodeHtml, parse } from "./web-page.ts";

/**
 * Relative addresses in the markup are resolved against this one.
 */
const page = "https://a.example/x/y";

test("a page is read as it names itself, first the words for those who link to it", () => {
  // Full of things that a simple pattern trips over: capitals, attributes in either order, all
  // kinds of quotes, a ">" inside a value, line breaks in the title and a property given twice.
  const html = `<!doctype html><html><head><META name=description content='次要的'>
    <title data-x=">">只在没有
      别的时 &#x7528; &amp;lt;</title>
    <meta property="og:title" content="A &quot;B&quot;&nbsp;> C"><meta property="og:title" content="第二个">
    <meta content="/img/a.png?b=1&amp;c=2" property="og:image">
    <link rel="apple-touch-icon" href="touch.png"><link rel="icon" href="//cdn.example/i.png">
    <link rel="mask-icon" href="mask.svg"></head>`;
  // The og:title wins over the title element, and the first of two wins. An address that starts
  // with "//" takes https from the page, and the plain icon is preferred to the two other kinds.
  expect(parse(html, page)).toEqual({
    title: 'A "B" > C',
    description: "次要的",
    image: "https://a.example/img/a.png?b=1&c=2",
    icon: "https://cdn.example/i.png",
  });
  // Without og: names the title element steps in, its white space joined and its entities decoded
  // just once, so "&amp;lt;" ends as "&lt;". The image has no substitute. An icon over http isn't
  // taken, and the site's favicon.ico stands in.
  expect(parse(html.replaceAll("og:", "x:").replace("//cdn", "http://cdn"), page)).toEqual({
    title: "只在没有 别的时 用 &lt;",
    description: "次要的",
    icon: "https://a.example/favicon.ico",
  });
});

test("a page made to take long is read at once", () => {
  const began = process.cpuUsage(); // others may have the machine
  // Tags and quotes that never close, each repeated to about half a million characters. A pattern
  // that searched to the end again from every start would need time that grows with the square of
  // the length.
  for (const piece of [
    "<meta ",
    "<meta a='",
    "<title>",
    '<meta a="b',
    "<link rel=icon href= ",
    "<meta        ",
  ])
    parse(piece.repeat(524_288 / piece.length), page);
  // In microseconds: 1.5 seconds of computing for all six together.
  expect(process.cpuUsage(began).user).toBeLessThan(1_500_000);
});

/**
 * Turns each character into one byte, so that "\xd6\xd0" becomes the two bytes that mean 中 in GBK.
 */
const latin = (text: string) => Buffer.from(text, "latin1");

// The mark at the start of the bytes beats the header, and a charset with an unknown name falls
// back to UTF-8.
test.each([
  ["its server", latin("\xd6\xd0"), "text/html; charset=GB2312", "中"],
  ["its charset", latin("<meta charset='gbk'>\xd6\xd0"), "text/html", "<meta charset='gbk'>中"],
  ["its content type", latin("<meta content='text/html; charset=gbk'>\xd6\xd0"), "", /中$/],
  ["its mark, before all others", Buffer.from("\ufeff中", "utf16le"), "text/html; charset=gbk", "中"],
  ["nobody who knows", Buffer.from("中"), "text/html; charset=none-such", "中"],
])("a page's encoding is told by %s", (_, bytes, type, text) => {
  expect(decodeHtml(bytes, type)).toMatch(text);
});

test("nothing is fetched from this computer or its network", () => {
  const inside = [
    "localhost",
    "a.LOCALHOST",
    "nas.local",
    "x.internal",
    "router",
    "localhost.",
    "0.0.0.0",
  ].concat(
    ["10.1.2.3", "100.64.0.1", "127.0.0.1", "169.254.169.254", "172.31.0.1", "192.168.0.1"],
    ["[::1]", "[fd00::1]", "[fe80::1]", "[::ffff:7f00:1]"],
  );
  const outside = ["a.example", "8.8.8.8", "172.32.0.1", "[2001:db8::1]", "fd.example", "local.example"];
  // The filter keeps the order, so one comparison shows both a host that slipped through and one
  // wrongly refused.
  expect([...inside, ...outside].filter(isInside)).toEqual(inside);
});

/**
 * Does nothing until a test has opened a server, since the hook also runs after those that need
 * none.
 */
let stop = async () => {};
afterEach(() => stop());

async function open(answer: (request: IncomingMessage, response: ServerResponse) => void) {
  const asked: string[] = [];
  const web = await startWeb((request, response) => {
    // Noted before the answer, so that requests which fail are counted too.
    asked.push(`${request.headers.host}${request.url}`);
    answer(request, response);
  });
  stop = async () => void (await web.stop());
  const clock = heldClock(0);
  return { asked, clock, linkPreview: createPreview(web.dial, clock) };
}

test("an address is asked once, up to the end of its head; what failed is asked again a minute later", async () => {
  let broken = true;
  let hungUp = false;
  const { asked, clock, linkPreview } = await open((request, response) => {
    if (broken) return void request.socket.destroy();
    // The response is never ended. The preview can only come if reading stops at the end of the
    // head.
    response.writeHead(200, { "content-type": "text/html" }).write("<title>甲</title></head>");
    response.on("close", () => {
      hungUp = true;
    });
  });
  await expect(linkPreview(page)).rejects.toThrow();
  broken = false;
  // The server would answer by now, but the failure is still remembered and no request goes out.
  await expect(linkPreview(page)).rejects.toThrow();
  clock.pass(60_000);
  // Both start before either has an answer and must share one request.
  const looks = [linkPreview(page), linkPreview(page)];
  for (const look of await Promise.all(looks))
    expect(look).toEqual({ url: page, title: "甲", icon: "https://a.example/favicon.ico" });
  // One request that failed and one that succeeded, for four calls.
  expect(asked).toEqual(["a.example/x/y", "a.example/x/y"]);
  // The server learns of the closed connection a little later, so this is polled.
  await expect.poll(() => hungUp).toBe(true);
});

test("redirects are followed, but not into this network; of anything but a page only its site is told", async () => {
  const { asked, linkPreview } = await open(({ url }, response) => {
    if (url === "/in") response.writeHead(302, { location: "http://192.168.0.1/reboot" }).end();
    else if (url === "/on") response.writeHead(302, { location: "https://b.example/text" }).end();
    else response.writeHead(200, { "content-type": "text/plain" }).end("<title>x</title>");
  });
  // Refused for three reasons: where the redirect leads, the scheme, and the host itself.
  for (const refused of ["https://a.example/in", "ftp://a.example", "http://127.0.0.1/"])
    await expect(linkPreview(refused)).rejects.toThrow("这个地址不预览");
  // The address is the one after the redirect. The title in the body is ignored, because the
  // answer is plain text.
  expect(await linkPreview("https://a.example/on")).toEqual({
    url: "https://b.example/text",
    icon: "https://b.example/favicon.ico",
  });
  // No icon is assumed here, as it would have to come over http.
  expect(await linkPreview("http://a.example/")).toEqual({ url: "http://a.example/" });
  expect(asked).not.toContain("192.168.0.1/reboot");
});
