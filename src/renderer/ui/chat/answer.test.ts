import { expect, test } from "vitest";
import type { ChatLine } from "../../app/model/lines.ts";
import { asOf, newsSince } from "./Answer.tsx";

const line = (id: string, role: "user" | "bot", more = {}) =>
  ({ id, role, text: id, files: [], ...more }) as ChatLine;
const before = [line("早", "bot"), line("好", "user")];
const asked = line("订吧", "user");

test.each<[string, ChatLine[], string | undefined, string | undefined]>([
  ["nothing", [], undefined, undefined],
  ["nothing yet", [asked], undefined, undefined],
  ["the newest that says something", [asked, line("订了", "bot"), line("", "bot")], "订了", undefined],
  [
    "what has not gone out",
    [line("订吧", "user", { send: { state: "queued", since: 0 } })],
    undefined,
    "订吧",
  ],
])("of what came since a question is told %s", (_, since, news, stuck) => {
  const told = newsSince([...before, ...since], asOf(before));
  expect([told.news?.id, told.stuck?.id]).toEqual([news, stuck]);
});
