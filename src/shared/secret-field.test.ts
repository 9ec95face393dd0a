/*
 * Feeds field names in many languages, each with a role, to the two predicates. Most checks filter
 * out the misjudged names and expect an empty list, so a failure shows exactly which ones went
 * wrong.
 */
import { expect, test } from "vitest";
import { isSecretField, mayTakeCard } from "./secret-field.ts";

const box = (name: string, role = "textbox") => ({ role, name });

test("the fields in which shops ask for a card take one, whatever their language", () => {
  // The last row has no words to go by: digits or dots alone match the pattern's final
  // alternative, and an empty name passes by its role.
  const names = [
    ...["卡号", "请输入银行卡号", "信用卡号码", "本人银行卡", "CVN2", "卡背面后三位", "安全码 *", "銀行卡號"],
    ...[
      "Card number",
      "Credit or debit card number",
      "CVC",
      "CVV/CVC",
      "CID",
      "Security code",
      "3-digit code",
    ],
    ...["Kartennummer", "Prüfnummer", "Numéro de carte", "Cryptogramme visuel", "Número de tarjeta"],
    ...["Número do cartão", "カード番号", "セキュリティコード", "카드 번호", "Номер карты"],
    ...["1234 1234 1234 1234", "•••", ""],
  ];
  expect(names.filter((name) => !mayTakeCard(box(name)))).toEqual([]);
  expect(mayTakeCard(box("CVC", "spinbutton"))).toBe(true);
});

test("no card goes where somebody else reads it", () => {
  // 搜索信用卡 does name a card, but 搜 marks a field that others read; the nameless searchbox fails on
  // its role.
  const fields = [
    box("", "searchbox"),
    box("卡号", "button"),
    ...["搜索信用卡", "给卖家留言", "收货人", "Gift card message", "数量", "昵称"].map((name) => box(name)),
  ];
  expect(fields.filter(mayTakeCard)).toEqual([]);
});

test("what opens an account is secret, and ordinary words are not", () => {
  const secret = ["API 密钥", "助记词", "CVN", "登录密码", "恢复码", "Access token", "Seed phrase", "PIN"];
  expect(secret.filter((name) => !isSecretField(box(name)))).toEqual([]);
  // Word boundaries keep "Secretary" and "Opinion" open. The empty name isn't secret either,
  // although mayTakeCard accepts it in a textbox.
  const open = ["邮箱", "城市", "Secretary", "Shipping address", "优惠券", "Opinion", "Discard reason", ""];
  expect(open.filter((name) => isSecretField(box(name)))).toEqual([]);
});
