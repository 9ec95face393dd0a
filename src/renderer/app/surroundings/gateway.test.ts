import { expect, test } from "vitest";
import { forgetGateway, gatewayAddresses } from "./gateway.ts";

test("what was asked of a gateway that was left is no answer for the next one", async () => {
  const files = gatewayAddresses();
  const first = await files.load("图.png", async () => new Blob());
  let arrive = (_: Blob) => {};
  const late = files.load("表.csv", () => new Promise((done) => (arrive = done)));
  forgetGateway();
  arrive(new Blob());
  await late;
  expect([files.of("图.png"), files.of("表.csv")]).toEqual([undefined, undefined]);
  await Promise.all(["图.png", "表.csv"].map((name) => files.load(name, async () => new Blob())));
  expect(files.of("图.png")).toMatch(/^blob:/);
  expect(files.of("图.png")).not.toBe(first);
});

test("what no place shows any more leaves the memory, the oldest first", async () => {
  const files = gatewayAddresses();
  const photo = new Blob([new Uint8Array(2_000_000)]);
  const names = Array.from({ length: 100 }, (_, index) => `${index}.jpg`);
  const leave = files.hold(names);
  for (const name of names) await files.load(name, async () => photo);
  const there = () => names.filter((name) => files.of(name) !== undefined);
  expect(there()).toHaveLength(100);
  files.hold(["3.jpg"]);
  leave();
  expect(there()).toEqual(["3.jpg", ...names.slice(-8)]);
});
