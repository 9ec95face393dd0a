/** Ten days from 28 November 2026 on: the lowest and highest temperature, and the sky by quarters of the day. */
const days: [min: number, max: number, ...sky: [number, number, number, number]][] = [
  [5, 11, 2, 1, 1, 0],
  [4, 13, 0, 0, 1, 1],
  [6, 14, 1, 2, 3, 3],
  [8, 12, 3, 51, 61, 61],
  [7, 10, 63, 61, 53, 3],
  [5, 12, 2, 1, 0, 0],
  [3, 12, 0, 0, 0, 1],
  [4, 13, 1, 1, 2, 2],
  [7, 13, 3, 3, 55, 81],
  [6, 11, 61, 3, 2, 1],
];

/** How likely it rains under such a sky, in percent. */
const chances: Record<number, number> = {
  0: 0,
  1: 0,
  2: 10,
  3: 20,
  51: 45,
  53: 50,
  55: 60,
  61: 70,
  63: 85,
  81: 75,
};

const chanceOf = (sky: number): number => chances[sky] ?? 0;

const hours = days.flatMap(([min, max, ...sky]) =>
  Array.from({ length: 24 }, (_, hour) => ({
    temp: Math.round(min + ((max - min) * (1 + Math.cos(((hour - 14) * Math.PI) / 12))) / 2),
    code: sky[Math.floor(hour / 6)] ?? 0,
    day: hour > 6 && hour < 17 ? 1 : 0,
  })),
);

const two = (value: number): string => String(value).padStart(2, "0");

/** What the weather tool answers for Nakano. */
export const nakano = {
  place: "中野",
  region: "东京都",
  country: "日本",
  lat: 35.7045,
  lon: 139.6695,
  tz: "Asia/Tokyo",
  at: 1_795_831_868_495,
  local: "2026-11-28T11:00",
  now: { temp: 10, feels: 9, code: 1, wind: 4, humidity: 87, day: 1 },
  hours: {
    start: "2026-11-28T00:00",
    temp: hours.map(({ temp }) => temp),
    code: hours.map(({ code }) => code),
    pop: hours.map(({ code }) => chanceOf(code)),
    day: hours.map(({ day }) => day),
  },
  days: days.map(([min, max, ...sky], place) => {
    const code = Math.max(...sky);
    return {
      date: new Date(Date.UTC(2026, 10, 28 + place)).toISOString().slice(0, 10),
      code,
      min,
      max,
      pop: chanceOf(code),
      rise: `06:${two(28 + place)}`,
      set: "16:28",
    };
  }),
  source: "Open-Meteo",
};
