import { spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { Page } from "playwright-core";
import { afterEach, expect, test, vi } from "vitest";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import type { Host } from "../src/shared/channels.ts";
import { startShell, stopShells } from "./shell.ts";
import { until } from "./until.ts";

declare const halvex: Host;

let gateway: GatewayServer | undefined;

afterEach(async () => {
  vi.restoreAllMocks();
  await stopShells();
  await gateway?.stop();
  gateway = undefined;
});

const phase = (page: Page) => page.evaluate(async () => (await halvex.state()).phase);
const isReady = (page: Page) => until(async () => expect(await phase(page)).toBe("ready"));

/** Collects what the page hears as links of the application. */
async function hearLinks(page: Page): Promise<() => Promise<string[]>> {
  const heard = await page.evaluateHandle(() => {
    const links: string[] = [];
    halvex.onOpen((link) => links.push(link));
    return links;
  });
  return () => heard.jsonValue();
}

/** The browser's processes that still belong to this run. */
const remains = (data: string) =>
  spawnSync("ps", ["-axww", "-o", "args="], { encoding: "utf8" })
    .stdout.split("\n")
    .filter((line) => line.includes(`--user-data-dir=${data}`));

test("two windows call the gateway and hear it, also after it was gone for a while", async () => {
  gateway = await startServer();
  const shell = startShell({ environment: { HALVEX_JOIN: gateway.switches.code() } });
  const first = await shell.page();
  await isReady(first);
  await first.evaluate(() => halvex.popOut("main"));
  const pages = [first, await shell.page("?solo=main")];
  const heard = await Promise.all(
    pages.map((page) =>
      page.evaluateHandle(() => {
        const heard: unknown[] = [];
        halvex.onEvent(({ event, payload }) => event === "agent.identity.changed" && heard.push(payload));
        // A busy machine may need more than one try.
        halvex.onState(({ phase }) => heard.at(-1) !== phase && heard.push(phase));
        return heard;
      }),
    ),
  );

  expect(await pages[1]?.evaluate(() => halvex.call("agents.list"))).toHaveProperty("agents");
  const refused = first.evaluate(() => halvex.call("no.such.method" as "agents.list"));
  await expect(refused).rejects.toThrow("no.such.method");
  const hear = async (...all: unknown[]) => {
    for (const list of heard) await until(async () => expect(await list.jsonValue()).toEqual(all));
  };
  gateway.switches.emit({ event: "agent.identity.changed", payload: 1 });
  await hear(1); // what is still on its way when a gateway ends is lost
  gateway.switches.restart({ downFor: 500 });
  await hear(1, "connecting", "ready");
  gateway.switches.emit({ event: "agent.identity.changed", payload: 2 });
  await hear(1, "connecting", "ready", 2);
  expect(shell.output).toBe("");
});

test("a further start hands its link to the first and ends", async () => {
  const shell = startShell({ args: ["halvexbot://settings"] });
  const page = await shell.page();
  await page.getByRole("dialog", { name: "设置" }).waitFor();
  const links = await hearLinks(page);
  const second = startShell({ data: shell.data, args: ["--x", "HALVEXBOT://bot?id=main"] });
  expect(await second.exited).toBe(0);
  await until(async () => expect(await links()).toEqual(["HALVEXBOT://bot?id=main"]));
  expect((await shell.look()).windows).toHaveLength(1);
});

test("a practice gateway that has forgotten everything is joined anew at the next start", async () => {
  gateway = await startServer();
  const environment = () => ({ HALVEX_JOIN: gateway?.switches.code(), HALVEX_PLACE: "cloud" });
  const before = startShell({ environment: environment() });
  await isReady(await before.page());
  await before.stop();
  gateway.switches.forget();
  const { data } = before;
  await isReady(await startShell({ data, environment: environment() }).page());
});

test("a page stays where it is, whatever it is asked to open", async () => {
  const shell = startShell();
  const page = await shell.page();
  const home = page.url();
  for (const address of [
    "https://a.example/1",
    "mailto:a@example.com",
    "halvexbot://setup?code=x",
    "file:///",
  ])
    await page.evaluate((url) => {
      window.open(url);
      const link = Object.assign(document.createElement("a"), { href: url });
      document.body.append(link);
      link.click();
      location.href = `${url}#now`;
    }, address);
  await until(async () =>
    expect((await shell.look()).browsed).toEqual([
      "https://a.example/1",
      "https://a.example/1",
      "https://a.example/1#now",
      "mailto:a@example.com",
      "mailto:a@example.com",
      "mailto:a@example.com#now",
    ]),
  );
  expect(page.url()).toBe(home);
  expect((await shell.look()).windows).toHaveLength(1);
});

test("a page shows the icon of a site, and hears what an address leads to", async () => {
  const data = mkdtempSync(join(tmpdir(), "halvex-"));
  const icon = readFileSync("resources/icon.png", "base64");
  mkdirSync(join(data, "favicons"));
  writeFileSync(
    join(data, "favicons/a.example.json"),
    JSON.stringify({ expiresAt: Date.now() + 3_600_000, type: "image/png", data: icon }),
  );
  const page = await startShell({ data }).page();
  const width = (host: string) =>
    page.evaluate(
      (host) =>
        new Promise((done) => {
          const picture = new Image();
          picture.onload = () => done(picture.width);
          picture.onerror = () => done(0);
          picture.src = `halvex-favicon://${host}/`;
        }),
      host,
    );
  expect([await width("a.example"), await width("localhost")]).toEqual([1024, 0]);
  const refused = page.evaluate(() => halvex.preview("http://localhost/"));
  await expect(refused).rejects.toThrow("这个地址不预览");
});

test("the windows come back when the browser dies, and none stays when the shell does", async () => {
  const shell = startShell();
  const page = await shell.page();
  await page.evaluate(() => halvex.popOut("main"));
  await shell.page("?solo=main");
  await wait(1000); // a browser that dies right after its start is not started again
  const { browser } = await shell.look();
  // Always asks for something, also as the browser dies.
  await page.evaluate(() => {
    void (async () => {
      for (;;) await halvex.copy("a");
    })();
  });
  process.kill(browser, "SIGKILL");
  await until(async () => expect((await shell.look()).browser).not.toBe(browser));
  const { windows } = await shell.look();
  expect(windows.map(({ query }) => query)).toEqual([{}, { solo: "main" }]);
  expect(shell.output).toBe("");
  process.kill(shell.pid, "SIGKILL");
  await until(() => expect(remains(shell.data)).toEqual([]));
});

test("a page that has crashed is loaded again", async () => {
  const shell = startShell();
  const page = await shell.page();
  await page.getByText("通过 Apple 登录").waitFor();
  const context = page.context();
  const crashed = page.waitForEvent("crash");
  void (await context.newCDPSession(page)).send("Page.crash").catch(() => {});
  await crashed;
  await until(async () => {
    const line = await context.newCDPSession(page); // the page itself answers nothing after a crash
    const { result } = await line.send("Runtime.evaluate", { expression: "document.body.innerText" });
    expect(result.value).toContain("通过 Apple 登录");
  });
});

test("a link from outside joins a gateway only when the person agrees", async () => {
  gateway = await startServer();
  const link = `halvexbot://setup?code=${encodeURIComponent(gateway.switches.code())}`;
  const shell = startShell({ args: [link] });
  const question = async () => {
    const { dialogs } = await shell.look();
    expect(dialogs).toHaveLength(1);
    expect(dialogs[0]?.options).toHaveProperty(
      "message",
      expect.stringContaining(new URL(gateway!.url).host),
    );
    return dialogs[0];
  };
  (await until(question))?.answer(false);
  const page = await shell.page();
  await until(async () => expect(await phase(page)).toBe("unpaired"));
  await (await shell.look()).openLink(link);
  (await until(question))?.answer(true);
  await isReady(page);
});

test("whoever waits to be let in as a guest still does after a crash, unless they called it off, and comes there once allowed", async () => {
  gateway = await startServer();
  const host = await startServer();
  const own = gateway;
  const environment = { HALVEX_PLACE: "cloud" };
  let shell = startShell({ environment: { ...environment, HALVEX_JOIN: own.switches.code() } });
  const { data } = shell;
  const at = async (phase: string, { url }: GatewayServer) =>
    until(async () =>
      expect(await (await shell.page()).evaluate(() => halvex.state())).toMatchObject({ phase, origin: url }),
    );
  const ask = async () => {
    const code = host.switches.code({ access: "limited" });
    void (await shell.page()).evaluate((code) => void halvex.pair(code), code);
    const [question] = await until(async () => {
      const { dialogs } = await shell.look();
      expect(dialogs).toHaveLength(1);
      return dialogs;
    });
    question?.answer(true);
    await at("approval", own);
  };
  const crash = async () => {
    process.kill(shell.pid, "SIGKILL");
    await shell.exited;
  };
  const start = (more = {}) => {
    shell = startShell({ data, environment: { ...environment, ...more } });
  };
  await at("ready", own);
  await ask();
  await crash();
  start();
  await at("approval", own);
  await (await shell.page()).evaluate(() => halvex.unpair());
  await crash();
  host.switches.approve();
  start();
  await at("ready", own);

  await ask();
  await crash();
  host.switches.approve();
  // A quarter of an hour later the code has run out, here and there.
  const { now } = Date;
  vi.spyOn(Date, "now").mockImplementation(() => now() + 900_000);
  start({ NODE_OPTIONS: "--import=data:text/javascript,{let{now}=Date;Date.now=()=>now()+9e5}" });
  await at("ready", host);
  await host.stop();
});
