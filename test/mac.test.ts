import { afterEach, expect, onTestFinished, test } from "vitest";
import { startServer } from "../dev/server/server.ts";
import { channels } from "../src/shared/channels.ts";
import { closeMacs, openMac } from "./mac.ts";

afterEach(closeMacs);

const code = Buffer.from(JSON.stringify({ url: "wss://gate.example", bootstrapToken: "b" })).toString(
  "base64url",
);
const setup = `halvexbot://setup?code=${code}`;

test("a question hangs on a window that can be seen, wherever the link finds the application", async () => {
  const mac = openMac(setup);
  expect(await mac.hear("question")).toMatchObject({ over: expect.any(String), seen: true });
  await mac.person("answer", { response: 1 });
  for (const [before, count] of [
    ["minimise", 2],
    ["closeWindow", 3],
  ] as const) {
    await mac.person(before);
    await mac.person("followLink", setup);
    expect(await mac.hear("question", count), before).toMatchObject({ over: expect.any(String), seen: true });
    await mac.person("answer", { response: 1 });
  }
});

test("links go on to the page while a document loads in it", async () => {
  const mac = openMac();
  await mac.hear("show");
  await mac.person("loadDocument", true);
  await mac.person("choose", "设置…");
  await mac.person("followLink", "halvexbot://bot?id=main");
  const followed = () =>
    mac.told("push").flatMap(({ channel, value }) => (channel === channels.open ? [value] : []));
  await expect.poll(followed).toEqual(["halvexbot://settings", "halvexbot://bot?id=main"]);
});

test("the system is asked for notices when the person wants them, not by the first one", async () => {
  const mac = openMac();
  await mac.hear("show");
  expect(mac.told("asks to notify")).toEqual([]);
  expect(await mac.page("askPermission", "notifications")).toBe(true);
  expect(mac.told("asks to notify")).toHaveLength(1);
  expect(await mac.page("askPermission", "geolocation")).toBe(false);
  // As a document of a Bot that the page shows in a frame.
  expect(await mac.page("askPermission", "clipboard-read", "about:srcdoc")).toBe(false);
});

test("windows come, go and come again, a dialog stands where the person is, and quitting ends all of it", async () => {
  const mac = openMac();
  await mac.hear("show");
  await mac.page("ask", channels.popOut, "main");
  await mac.hear("show", 2);
  void mac.page("ask", channels.saveText, "a", "b");
  expect(await mac.hear("save dialog")).toMatchObject({
    over: expect.stringMatching(/solo=main/),
    seen: true,
  });
  await mac.person("answer", {});
  await mac.person("press", "Alt+Space");
  expect(await mac.hear("show", 3)).toMatchObject({ title: "快速对话", activates: false });
  await mac.person("crashPage");
  await mac.hear("reload");
  for (const _ of ["main", "own", "panel"]) await mac.person("closeWindow");
  await mac.person("clickDock");
  expect(await mac.hear("show", 4)).toMatchObject({ title: "Halvex Bot" });
  await mac.person("press", "Alt+Space");
  await mac.hear("show", 5);
  await mac.person("quit");
  await mac.hear("quit");
  expect(mac.output()).toBe("[window] the page has crashed\n");
});

test("after the application was hidden the panel comes up alone, and the Dock brings back the rest", async () => {
  const mac = openMac();
  await mac.hear("show");
  await mac.page("ask", channels.popOut, "main");
  await mac.hear("show", 2);
  await mac.person("press", "Alt+Space");
  expect(await mac.hear("show", 3)).toMatchObject({ title: "快速对话", activates: false });
  await mac.person("hideApp");
  expect(await mac.person("seen")).toEqual([]);
  await mac.person("press", "Alt+Space");
  await mac.hear("show", 4);
  expect(await mac.person("seen")).toEqual(["快速对话"]);
  await mac.person("clickDock");
  expect(await mac.person("seen")).toEqual(["Halvex Bot", "Halvex Bot"]);
});

test("a second copy of the application hands on the link for which the system has started it", async () => {
  const mac = openMac(setup, { HALVEX_OTHER_COPY: "1" });
  expect(await mac.hear("claims", 2)).toMatchObject({ args: [setup] });
  await mac.hear("quit");
});

test("a link that joins nothing is told of, also where the practice gateway is joined in its place", async () => {
  const server = await startServer();
  onTestFinished(() => server.stop());
  const mac = openMac("halvexbot://setup?code=nonsense", { HALVEX_JOIN: server.switches.code() });
  expect(await mac.hear("question")).toMatchObject({
    message: expect.stringMatching(/^没连上：/),
    seen: true,
  });
});

test("an application that can store nothing says so, and does not go on without a window", async () => {
  const mac = openMac(undefined, { HALVEX_DATA: "/dev/null/new" });
  expect(await mac.hear("error")).toMatchObject({ title: "Halvex Bot 打不开" });
  await mac.hear("exit");
});
