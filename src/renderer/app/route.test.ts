import { expect, test } from "vitest";
import { arrive, parseRoute, type Route, route, setRouter } from "./route.ts";

const code = "abcdefghijk1";

test.each<[string, Route | undefined]>([
  ["halvexbot://settings", { kind: "settings" }],
  ["halvexbot:settings", { kind: "settings" }],
  ["HalvexBot:///settings/", { kind: "settings" }],
  ["halvexbot://settings?id=", { kind: "settings", focus: "" }],
  ["halvexbot://x/settings?id=rules%2Dask", { kind: "settings", focus: "rules-ask" }],
  ["halvexbot://Settings", undefined],
  ["https://settings", undefined],
  ["settings", undefined],
  ["halvexbot://x/apps?id=mail&id=notes", { kind: "apps", focus: "mail" }],
  ["halvexbot://bot?id=%E5%86%99", { kind: "bot", id: "写" }],
  ["halvexbot://open/agent?id=abc", { kind: "bot", id: "abc" }],
  ["halvexbot://open/bot?id=abc", undefined],
  ["halvexbot://bot?id=", undefined],
  [`halvexbot://template?id=${code}`, { kind: "template", id: code }],
  [`halvexbot://template?id=${code}x`, undefined],
  [`halvexbot://template?id=${code.toUpperCase()}`, undefined],
  [`halvexbot://x/template?id=${code}`, undefined],
])("%s leads to %o", (link, to) => {
  expect(parseRoute(link)).toEqual(to);
});

test("a link is followed once there is somebody to follow it", () => {
  expect(route("halvexbot://apps")).toBe(false);
  arrive("halvexbot://bot?id=a");
  const followed: Route[] = [];
  setRouter((to) => followed.push(to));
  expect(route("halvexbot://apps")).toBe(true);
  expect(route("https://example.com")).toBe(false);
  arrive("halvexbot://bot?id=b");
  expect(followed).toEqual([{ kind: "bot", id: "a" }, { kind: "apps" }, { kind: "bot", id: "b" }]);
});
