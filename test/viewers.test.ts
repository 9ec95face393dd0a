import type { Page } from "playwright-core";
import { afterEach, beforeEach, expect, test } from "vitest";
import { type GatewayServer, startServer } from "../dev/server/server.ts";
import { zip } from "../dev/server/zip.ts";
import type { Host } from "../src/shared/channels.ts";
import { startShell, stopShells } from "./shell.ts";
import { until } from "./until.ts";

declare const halvex: Host;

// Pictures and files of the seeded chats, opened in the real shell.
let gateway: GatewayServer;

beforeEach(async () => {
  gateway = await startServer();
});

afterEach(async () => {
  await stopShells();
  await gateway.stop();
});

async function chatOf(name: string): Promise<Page> {
  const page = await startShell({ environment: { HALVEX_JOIN: gateway.switches.code() } }).page();
  await page.locator("nav").getByText(name, { exact: true }).click();
  return page;
}

test("a workbook opens as a table that can be added up, and its Bot answers about it", async () => {
  const page = await chatOf("卡片一览");
  const card = page.getByRole("button", { name: /搬家报价\.xlsx/ });
  await card.click({ button: "right" });
  await page.getByRole("menuitem", { name: "存下来" }).waitFor();
  await page.keyboard.press("Escape");
  await card.click();
  const cells = page.getByRole("gridcell");
  await cells.first().waitFor();
  await cells.first().click();
  await page.keyboard.press("Control+a");
  await page.getByText(/格 · 合计 [\d.]+ · 平均 [\d.]+$/).waitFor();

  const field = page.getByRole("textbox", { name: "关于「搬家报价.xlsx」的消息" });
  await field.fill("哪家最便宜？");
  await field.press("Enter");
  const file = page.getByRole("dialog");
  await file.getByText("收到").waitFor();

  // A permission that it needs meanwhile is asked for above the file, and not given before it was shown whole.
  const command = `ls${"\n: ".repeat(60)}\nrm -r ~`;
  const answer = gateway.devices.hold({
    kind: "exec",
    request: { command, sessionKey: "agent:gallery:main" },
  });
  await file.getByText("还有 41 行").waitFor();
  const allow = file.getByRole("button", { name: "允许一次" });
  await allow.click();
  await file.getByText("还有 41 行").waitFor({ state: "detached" });
  await allow.waitFor();
  await until(async () => {
    if (await allow.isVisible()) await allow.click({ timeout: 500 });
    expect(await allow.count()).toBe(0);
  });
  expect(await answer).toBe("allow-once");
  await page.keyboard.press("Escape");
  await page.getByText("哪家最便宜？", { exact: true }).waitFor();
});

test("a workbook that the person sent opens as one that a Bot did", async () => {
  const page = await chatOf("知夏");
  const book = zip({
    "xl/workbook.xml": '<workbook><sheets><sheet r:id="a"/></sheets></workbook>',
    "xl/_rels/workbook.xml.rels": '<Relationships><Relationship Id="a" Target="a.xml"/></Relationships>',
    "xl/a.xml": "<worksheet><row><c><v>4711</v></c></row></worksheet>",
  });
  const draft = page.locator("main").getByRole("textbox");
  await draft.click();
  await page.evaluate((base64) => {
    const files = [new File([Uint8Array.from(atob(base64), (sign) => sign.charCodeAt(0))], "我的 账.xlsx")];
    dispatchEvent(new CustomEvent("halvex:drop-files", { detail: { bot: "main", files } }));
  }, book.toString("base64"));
  await page.getByRole("button", { name: "去掉 我的 账.xlsx" }).waitFor();
  await draft.press("Enter");
  await page
    .getByRole("log")
    .getByRole("button", { name: /我的.账\.xlsx/ })
    .click();
  await page.getByRole("gridcell", { name: "4711" }).waitFor();
});

test("a file that was asked for without a connection opens once that is back", async () => {
  const page = await chatOf("卡片一览");
  const card = page.getByRole("button", { name: /搬家报价\.xlsx/ });
  await card.waitFor();
  gateway.switches.unreachable({ endpoint: 0 });
  gateway.switches.cut();
  await until(async () =>
    expect(await page.evaluate(async () => (await halvex.state()).phase)).not.toBe("ready"),
  );
  await card.click();
  await page.getByRole("dialog").getByRole("alert").waitFor();
  gateway.switches.unreachable({ endpoint: 0, on: false });
  await page.getByRole("gridcell").first().waitFor();
});

test("what is marked on a picture goes to the Bot as a picture with numbers, and waits until then", async () => {
  const page = await chatOf("知夏");
  const open = () => page.locator("main [data-media]").first().click();
  await open();
  await page.getByRole("button", { name: "标注", exact: true }).click();
  const picture = page.getByRole("dialog").locator("img").first();
  // Where it shows through, dark words can be read, and light ones.
  expect(await picture.evaluate((element) => getComputedStyle(element).backgroundImage)).toContain(
    "gradient",
  );
  await picture.click({ position: { x: 40, y: 40 }, force: true });
  await page.keyboard.type("换成蓝色");
  await page.keyboard.press("Enter");
  for (const _ of ["marks", "viewer"]) await page.keyboard.press("Escape");
  await until(async () => expect(await page.getByRole("dialog").count()).toBe(0));

  await open();
  await page.getByRole("button", { name: "评论 1：换成蓝色" }).waitFor();
  await page.getByRole("textbox", { name: /补充说明/ }).press("Enter");
  await page.getByRole("textbox", { name: /^关于/ }).waitFor();
  await page.keyboard.press("Escape");
  await page.keyboard.press("Escape");
  await page.getByText("1.（这个点）换成蓝色").first().waitFor();
});

test("the page gets a workbook of a million cells whole", async () => {
  const page = await startShell().page();
  // Marks that decoders take away at the beginning of a text: here one of its parts begins with them.
  const words = Array.from({ length: 5001 }, (_, row) => `行${row}${"\ufeff".repeat(200)}`);
  const rows = words.map((text, row) => `<row><c r="GS${row + 1}"><v>${text}</v></c></row>`);
  const book = zip({
    "xl/workbook.xml": '<workbook><sheets><sheet r:id="a"/></sheets></workbook>',
    "xl/_rels/workbook.xml.rels": '<Relationships><Relationship Id="a" Target="a.xml"/></Relationships>',
    "xl/a.xml": `<worksheet>${rows.join("")}</worksheet>`,
  });
  const last = await page.evaluate(async (base64) => {
    const read = await halvex.convert("表.xlsx", base64);
    return read.kind === "sheets" && read.sheets[0]?.csv.split("\n").map((row) => row.split(",")[200]);
  }, Buffer.from(book).toString("base64"));
  expect(last).toEqual(words);
});

test("a PDF document fills its frame, its links leave the page where it is, and Escape is heard by the page", async () => {
  const shell = startShell();
  const page = await shell.page();
  const address = page.url();
  const document = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Annots[
  <</Type/Annot/Subtype/Link/Rect[0 0 300 300]/A<</S/URI/URI(https://a.example/)>>>>
]>>endobj
trailer<</Root 1 0 R>>`;
  await page.evaluate((text) => {
    const frame = window.document.createElement("iframe");
    frame.style.cssText = "position: fixed; inset: 0; z-index: 9; width: 700px; height: 500px; border: 0";
    frame.src = URL.createObjectURL(new Blob([text], { type: "application/pdf" }));
    window.document.body.append(frame);
  }, document);
  const viewer = () => page.frames().find((frame) => frame.url().startsWith("chrome-extension:"));
  await until(async () => expect(await viewer()?.evaluate(() => innerWidth)).toBe(700));
  await until(async () => {
    await page.mouse.click(350, 300);
    expect((await shell.look()).browsed).toContain("https://a.example/");
  });
  expect(page.url()).toBe(address);
  await page.evaluate(() =>
    addEventListener("keydown", ({ key }) => window.document.body.setAttribute("data-heard", key)),
  );
  await page.keyboard.press("Escape");
  await page.locator("[data-heard=Escape]").waitFor();
});

test("a PDF can't ask for anything in the application's name", async () => {
  const page = await startShell().page();
  const asked: string[] = [];
  page.on("dialog", (dialog) => asked.push(dialog.message())); // stays open for all the test does
  await page.evaluate((pdf) => {
    const frame = document.createElement("iframe");
    frame.src = URL.createObjectURL(new Blob([pdf], { type: "application/pdf" }));
    document.body.append(frame);
  }, pdfThatRuns('app.response("password?"); app.alert("closed");'));
  await until(() => expect(asked).toEqual(["password?", "closed"]));
});

const pdfThatRuns = (script: string) => `%PDF-1.7
1 0 obj << /Type /Catalog /Pages 2 0 R /OpenAction << /S /JavaScript /JS <${Buffer.from(script).toString("hex")}> >> >> endobj
2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj
3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] >> endobj
trailer << /Root 1 0 R >>
%%EOF`;
