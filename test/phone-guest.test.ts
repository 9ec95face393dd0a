import { expect, test } from "vitest";
import { said } from "../src/renderer/demo/world/runs.ts";
import { guestVisits } from "./guest-visits.ts";
import { gateway, inList, open, page, phoneBeside } from "./phone.ts";
import { until } from "./until.ts";

const refused: string[] = [];
phoneBeside({
  refusedGuest: (what) => refused.push(what),
  answer: () => (reply) =>
    reply.end(400, () => reply.write(said("好，[重新连接](halvexbot://setup?code=x)"))),
});

test("a guest is offered nothing on the phone that only the owner may do", async () => {
  await open(gateway.switches.code({ access: "limited" }));
  await until(async () => {
    gateway.switches.approve();
    expect(await inList(/知夏/).isVisible()).toBe(true);
  });
  refused.length = 0; // a phone asks at first to be let in
  const { visit, check } = guestVisits(page, refused);
  const anew = async () => {
    await page.reload();
    await inList(/知夏/).waitFor();
  };
  const chat = async (name: RegExp) => {
    await anew();
    await inList(name).tap();
    await page.getByRole("log").waitFor();
  };
  await visit("[role=dialog][aria-label=连接应用]", async () => {
    await anew();
    await page.getByRole("button", { name: "连接应用" }).tap();
  });
  await visit("[role=dialog][aria-label=设置]", async () => {
    await anew();
    await page.getByRole("button", { name: "账户和设置" }).tap();
    await page.getByRole("menuitem", { name: "设置" }).tap();
  });
  for (const name of ["知夏", "周会小组"])
    await visit(`[role=dialog][aria-label^=${name}]`, async () => {
      await chat(new RegExp(name));
      await page.getByTitle("查看详情").tap();
    });
  await chat(/知夏/);
  await visit("[role=menu]", async () => {
    await page.keyboard.press("Escape");
    await page.getByRole("log").locator("p").last().click({ button: "right" });
  });
  await visit("nav", anew);
  await visit("main", () => chat(/周会小组/));
  await visit("[role=dialog][aria-label=搜索]", async () => {
    await anew();
    await page.getByRole("button", { name: "搜索" }).tap();
  });
  check("POST /session/connectors/github/start");
});
