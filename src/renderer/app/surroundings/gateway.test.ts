import { expect, test } from "vitest";
import { forgetGateway, gatewayAddresses } from "./gateway.ts";

test("what was asked of a gateway that was left is no answer for the next one", async () => {
  const files = gatewayAddresses();
  expect(await files.load("图.png", async () => "blob:first")).toBe("blob:first");
  let arrive = (_: string) => {};
  const late = files.load("表.csv", () => new Promise((done) => (arrive = done)));
  forgetGateway();
  arrive("blob:late");
  await late;
  expect([files.of("图.png"), files.of("表.csv")]).toEqual([undefined, undefined]);
  await Promise.all(["图.png", "表.csv"].map((name) => files.load(name, async () => `blob:${name}`)));
  expect([files.of("图.png"), files.of("表.csv")]).toEqual(["blob:图.png", "blob:表.csv"]);
});
