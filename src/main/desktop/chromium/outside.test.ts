import { expect, test } from "vitest";
import { environmentProxy } from "./outside.ts";

const proxies = {
  https_proxy: "http://me:secret@proxy.example:3128",
  HTTP_PROXY: "plain.example",
  NO_PROXY: "localhost, .inner.example *.bare.example gate.example:8443",
};

test.each([
  ["https://gate.example/a", "PROXY proxy.example:3128"],
  ["http://gate.example/a", "PROXY plain.example:80"],
  ["https://localhost:8080", "DIRECT"],
  ["https://a.inner.example", "DIRECT"],
  ["https://a.bare.example", "DIRECT"],
  ["https://notinner.example", "PROXY proxy.example:3128"],
  ["https://gate.example:8443", "DIRECT"],
])("%s goes %s", (address, route) => expect(environmentProxy(address, proxies)).toBe(route));

test("without a proxy, or with one of another kind, everything goes directly", () => {
  expect(environmentProxy("https://gate.example", {})).toBe("DIRECT");
  expect(environmentProxy("https://gate.example", { ALL_PROXY: "socks5://proxy.example:1080" })).toBe(
    "DIRECT",
  );
});
