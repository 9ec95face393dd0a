import { expect, test } from "vitest";
import { dayText } from "../../../../shared/times.ts";
import { lastDayText, moneyText, tidy } from "./card-texts.ts";

test.each([
  [7, "", "7"],
  [0, "%", "0"],
  [0.012345, "%", "0.012%"],
  [-0.0001, "", "0"],
  [1234, "¥", "¥1234"],
  [99_999, "", "10万"],
  [99_999_999, "", "10000万"],
  [123_456_789, "", "1.23亿"],
  [-45_678, "¥", "¥-4.6万"],
  [1e38, "", "1e+30亿"],
])("%d in few characters, with the unit %j", (value, unit, text) => {
  expect(tidy(value, unit)).toBe(text);
});

test.each([
  [3000, "JPY", "¥3,000"],
  [12.5, "", "12.5"],
  [12, "积分", "积分 12"],
])("%d %s as money", (amount, currency, text) => {
  expect(moneyText(amount, currency)).toBe(text);
});

test("a day has no zeros in front, and the last one its year where it is another", () => {
  const [now, then] = [new Date(2026, 6, 3).getTime(), new Date(2027, 0, 5).getTime()];
  expect(dayText(now)).toBe("7月3日");
  expect([now, then].map((day) => lastDayText(day, now))).toEqual(["7月3日", "2027年1月5日"]);
});
