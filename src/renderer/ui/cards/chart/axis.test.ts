import { expect, test } from "vitest";
import type { ChartCard } from "../../../app/model/results.ts";
import { barOf, layoutOf, linesOf, niceScale, tableOf, tick, underTitle } from "./axis.ts";
import { slicesOf } from "./pie.ts";

const chart = (more: Partial<ChartCard>): ChartCard => ({
  kind: "chart",
  chart: "line",
  title: "销量",
  subtitle: "",
  unit: "",
  labels: ["一", "二", "三"],
  series: [{ name: "", values: [1, 2, 3] }],
  source: "",
  note: "",
  ...more,
});

test("an axis stands on round numbers, and numbers out of all measure leave it bare", () => {
  const cases: [min: number, max: number, ticks: number[]][] = [
    [0, 100, [0, 50, 100]],
    [0, 30, [0, 10, 20, 30]],
    [12.5, 48.2, [0, 20, 40, 60]],
    [-3, 7, [-5, 0, 5, 10]],
    [5, 5, [4, 6, 8, 10]],
    [0, 0, [0, 0.5, 1]],
    [-1.7e308, 1.7e308, []],
    [0, 5e-324, []],
  ];
  for (const [min, max, ticks] of cases) expect(niceScale(min, max).ticks).toEqual(ticks);
  expect(niceScale(1e16, 1e16 + 2).ticks.length).toBeLessThan(10);
});

test("the numbers of an axis are said as they are", () => {
  const read = (min: number, max: number, unit = "") => {
    const series = [{ name: "", values: [min, max] }];
    return layoutOf(chart({ labels: ["一", "二"], series, unit })).ticks;
  };
  expect(read(12_300, 13_400, "元")).toEqual(["1.2万元", "1.25万元", "1.3万元", "1.35万元"]);
  expect(read(0, 7000)).toEqual(["0", "2500", "5000", "7500"]);
  expect(read(0.1, 0.3)).toEqual(["0.1", "0.2", "0.3"]);
  expect(read(1e8, 1e8 + 30)).toEqual(["1亿", "1.0000001亿", "1.0000002亿", "1.0000003亿"]);
});

test("short units stand next to numbers, long ones once above the chart", () => {
  const cases = {
    "¥": "¥1.2万",
    "%": "1.2万%",
    元: "1.2万元",
    kg: "1.2万kg",
    万元: "1.2万",
    "USD/kg": "1.2万",
  };
  for (const [unit, text] of Object.entries(cases)) expect(tick(12_345, unit)).toBe(text);
  expect(underTitle(chart({ subtitle: "今年", unit: "万元" }))).toBe("今年 · 单位：万元");
  expect(underTitle(chart({ unit: "%" }))).toBe("");
});

test("of many labels only some are written out, the last always, and none in another", () => {
  const marks = (count: number, name: (index: number) => string = String, more?: Partial<ChartCard>) => {
    const labels = Array.from({ length: count }, (_, index) => name(index));
    const { mark } = layoutOf(
      chart({ labels, series: [{ name: "", values: labels.map(() => 1) }], ...more }),
    );
    return labels.map((_, index) => mark(index)).filter(Boolean);
  };
  expect(marks(12).map(Number)).toEqual([0, 2, 4, 6, 8, 11]);
  expect(marks(8).map(Number)).toEqual([0, 2, 4, 7]);
  expect(marks(60).map(Number)).toEqual([0, 10, 20, 30, 40, 50, 59]);
  expect(marks(12, (index) => `12月${index + 10}日`)).toEqual([
    "12月10日",
    "12月14日",
    "12月16日",
    "12月18日",
    "12月21日",
  ]);
  expect(marks(5, () => "新宿东口的大店", { chart: "bar" })).toEqual(Array(5).fill("新宿东口的…"));
});

test("a line breaks where there is no value, and bars below zero hang from the line of zero", () => {
  const gaps = chart({ labels: [..."12345"], series: [{ name: "", values: [1, 2, null, 3, 4] }] });
  expect(linesOf(layoutOf(gaps), gaps.series[0]!.values)).toHaveLength(2);
  const layout = layoutOf(chart({ chart: "bar", series: [{ name: "", values: [-3, -2, -1] }] }));
  expect(barOf(layout, { series: 0, count: 1, label: 0 }, -3)).toMatchObject({ y: 8, height: 138 });
});

test("the table names each column, and a pie counts what is below zero as nothing", () => {
  const two = [
    { name: "新宿", values: [1, null, 0.5] },
    { name: "", values: [-2, 3, 4] },
  ];
  expect(tableOf(chart({ series: two }))).toEqual([
    ["", "新宿", "系列 2"],
    ["一", "1", "-2"],
    ["二", "", "3"],
    ["三", "0.5", "4"],
  ]);
  expect(tableOf(chart({ unit: "元" }))[0]).toEqual(["", "数值（元）"]);
  const shares = (values: (number | null)[]) =>
    slicesOf(chart({ series: [{ name: "", values }] })).map(({ share, path }) => [share, path !== ""]);
  expect(shares([3, 1, -5])).toEqual([
    [75, true],
    [25, true],
    [0, false],
  ]);
  expect(shares([0, null, 0])).toEqual([
    [0, false],
    [0, false],
    [0, false],
  ]);
});
