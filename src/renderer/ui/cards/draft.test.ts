import { expect, test } from "vitest";
import type { DraftCard } from "../../app/model/cards.ts";
import { draftKey, draftMessage, mailAddress } from "./draft.ts";

const draft: DraftCard = { kind: "draft", to: "", via: "", subject: "", text: "abc" };

test("a draft is known again by its own words", () => {
  expect(draftKey(draft)).toBe("halvex.draft.sent.9629474");
});

test("the Bot gets the draft as the person left it", () => {
  expect(draftMessage("Slack", "", " ", " 好的\n再见 ")).toBe(
    "[发送草稿] 通过 Slack 发给 （草稿上写的人）\n---\n好的\n再见",
  );
  expect(draftMessage("Gmail", "a@b.cn", " 约时间 ", "好")).toBe(
    "[发送草稿] 通过 Gmail 发给 a@b.cn\n主题：约时间\n---\n好",
  );
});

test.each([
  ["a@b.cn", "mailto:a@b.cn?subject=a%26b&body=c%0Ad"],
  ["a,b?cc=c@d.cn", "mailto:a%2Cb%3Fcc%3Dc@d.cn?subject=a%26b&body=c%0Ad"],
  ["a@b.cn,c@d.cn", undefined],
  ["田中先生", undefined],
])("a mail to %s names nobody else", (to, address) => {
  expect(mailAddress({ to }, "a&b", "c\nd")).toBe(address);
});
