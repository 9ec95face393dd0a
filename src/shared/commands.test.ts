import { expect, test } from "vitest";
import { metaOf } from "./commands.ts";

const year = new Date().getFullYear();

test.each<[params: object, told: string]>([
  [{ startISO: `${year}-12-25` }, "12月25日"],
  [{ startISO: `${year}-12-25T09:00`, endISO: `${year}-12-25T10:00` }, "12月25日 09:00"],
  [{ startISO: `${year}-12-25T09:00`, isAllDay: true, location: "医院" }, "12月25日 · 医院"],
  [{ startISO: `${year}-12-25T09:00`, endISO: `${year}-12-27T10:00` }, "12月25日 09:00 到 12月27日 10:00"],
  [{ startISO: `${year + 4}-12-25` }, `${year + 4}年12月25日`],
])("a new entry with %j is told as what it will be", (params, told) => {
  expect(metaOf("calendar.add")?.detail?.({ ...params })).toBe(told);
});
