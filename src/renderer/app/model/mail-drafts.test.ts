/*
 * Fixes the wording and keys that tie a draft card to the message in which the person lets the Bot
 * send it. The builders below make cards and messages, the latter through draftMessage itself, so
 * sentDrafts is tested against the real wording.
 */
import { expect, test } from "vitest";
import type { DraftCard } from "./cards.ts";
import type { ChatLine } from "./lines.ts";
import { draftKey, draftMessage, mailAddress, sentDrafts } from "./mail-drafts.ts";

const draft: DraftCard = { kind: "draft", to: "", via: "", subject: "", text: "abc" };

test("a draft is known again by its own words", () => {
  // The words hashed are two line breaks and "abc": 10, 320, 10017, 310625, 9629474.
  expect(draftKey(draft)).toBe("halvex.draft.sent.9629474");
});

test("the Bot gets the draft as the person left it", () => {
  // A blank subject leaves out its whole line, and an empty recipient gets the placeholder.
  expect(draftMessage("Slack", "", " ", " 好的\n再见 ")).toBe(
    "[发送草稿] 通过 Slack 发给 （草稿上写的人）\n---\n好的\n再见",
  );
  expect(draftMessage("Gmail", "a@b.cn", " 约时间 ", "好")).toBe(
    "[发送草稿] 通过 Gmail 发给 a@b.cn\n主题：约时间\n---\n好",
  );
});

// A comma or question mark before the @ is encoded, so it stays part of one address; a second @
// gives no address.
test.each([
  ["a@b.cn", "mailto:a@b.cn?subject=a%26b&body=c%0Ad"],
  ["a,b?cc=c@d.cn", "mailto:a%2Cb%3Fcc%3Dc@d.cn?subject=a%26b&body=c%0Ad"],
  ["a@b.cn,c@d.cn", undefined],
  ["田中先生", undefined],
])("a mail to %s names nobody else", (to, address) => {
  expect(mailAddress({ to }, "a&b", "c\nd")).toBe(address);
});

const mail = (id: string, more: Partial<DraftCard> = {}): ChatLine => ({
  id,
  role: "card",
  card: { kind: "draft", send: "gmail", to: "a@b.cn", via: "", subject: "", text: "周报", ...more },
});
const says = (text: string, state?: "failed"): ChatLine => ({
  id: text,
  role: "user",
  text: draftMessage("Gmail", "a@b.cn", "", text),
  files: [],
  ...(state && { send: { state, since: 0 } }),
});

// Only cards above the message count. Among those, equal words win over the mark, and the mark
// over the last position.
test.each<[string, ChatLine[], string[]]>([
  ["last week's and not this week's", [mail("1"), says("周报"), mail("2")], ["1"]],
  ["the one with its words", [mail("1"), mail("2", { text: "别的" }), says("周报")], ["1"]],
  ["the one that was sent from here", [mail("mine", { text: "旧" }), mail("2"), says("改过的")], ["mine"]],
  ["else the last", [mail("1"), mail("2"), says("改过的")], ["2"]],
  ["none that goes to somebody else", [mail("1", { to: "c@d.cn" }), says("周报")], []],
  ["none when it did not get through", [mail("1"), says("周报", "failed")], []],
])("of several drafts %s was sent", (_, lines, sent) => {
  const drafts = sentDrafts(lines, ({ text }) => text === "旧");
  expect([...drafts.keys()].map(({ id }) => id)).toEqual(sent);
});
