/*
 * Checks the forecast helpers without rendering anything. One small forecast serves the tests of
 * hours, which vary it by spreading it and replacing a member.
 */
import { expect, test } from "vitest";
import type { Weather } from "../../../app/model/listings.ts";
import { dayName, degrees, hoursFor, sky, tempColor } from "./forecast.ts";

/**
 * Forty hours from midnight, each temperature equal to its index, so a text in Celsius tells which
 * hour it came from. The second day is known only up to 15:00.
 */
const weather: Weather = {
  days: [
    { date: "2026-11-28", rise: "06:29", set: "16:28" },
    { date: "2026-11-29", rise: "06:30", set: "16:28" },
  ],
  now: {},
  hours: {
    start: "2026-11-28T00:00",
    temp: Array.from({ length: 40 }, (_, hour) => hour),
    pop: [9, 10],
    code: [0, 61],
  },
  local: "2026-11-28T05:45",
};
const labels = (hours: { label: string }[]) => hours.map(({ label }) => label);

test("the next hours begin now, with the sun among them", () => {
  // 05:45 is cut to 05:00, where the strip begins. Its 24 hours take in that day's sunrise and
  // sunset but end before the next sunrise at 06:30, which makes 26.
  const hours = hoursFor(weather, "c");
  expect(labels(hours).slice(0, 4)).toEqual(["现在", "6时", "6:29", "7时"]);
  expect(hours[2]).toEqual({ label: "6:29", picture: "sunrise", text: "日出", sun: true });
  expect(hours).toHaveLength(26);
});

test("a chosen day has its own hours, as far as they are known", () => {
  // A chance of 9 is below the limit and dropped, while 10 stays.
  const first = hoursFor(weather, "f", 0);
  expect(labels(first).at(0)).toBe("0时");
  expect(first.slice(0, 2)).toEqual([
    { label: "0时", picture: "clear-day", text: "32°", pop: undefined },
    { label: "1时", picture: "rain", text: "34°", pop: 10 },
  ]);
  expect(labels(hoursFor(weather, "c", 1)).at(-1)).toBe("15时");
  // Without a start the hours cannot be placed in time, so there are none.
  expect(hoursFor({ ...weather, hours: { temp: [1] } }, "c")).toEqual([]);
  expect(hoursFor({ ...weather, local: undefined }, "c")[0]!.label).toBe("现在");
  // This date is long enough to read as a time on its own, but without a written rising or setting
  // no sun entry may appear.
  expect(hoursFor({ ...weather, days: [{ date: "2026-11-28T06:29" }] }, "c")).toHaveLength(24);
});

test("temperatures, their colours, days and skies", () => {
  // Halves round upwards, so -2.5 becomes -2.
  expect([10, 8.5, -2.5, null].map((value) => degrees(value, "c"))).toEqual(["10°", "9°", "-2°", "–"]);
  expect(degrees(10, "f")).toBe("50°");
  // 4 lies halfway between the stops at 0 and 8, and each channel is the middle of theirs. Beyond
  // either end the colour stays that of the last stop.
  expect([-30, 4, 11.5, 38, 50].map(tempColor)).toEqual([
    "rgb(94,92,230)",
    "rgb(56,166,227)",
    "rgb(62,184,160)",
    "rgb(255,59,48)",
    "rgb(255,59,48)",
  ]);
  expect([dayName("2026-11-28", 0), dayName("2026-11-28", 0, true), dayName("2026-11-29", 1)]).toEqual([
    "今天",
    "星期六",
    "周日",
  ]);
  expect(sky(7, 0)).toEqual({ label: "局部多云", picture: "partly-cloudy-night" });
});
