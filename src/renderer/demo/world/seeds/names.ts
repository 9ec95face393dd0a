/** Who and what the seeded chats speak of. */
export const names = {
  main: "知夏",
  analyst: "阿衡",
  digest: "小满",
  gallery: "卡片一览",
  /** As the phone registers itself, and as calls to it name it. */
  phone: "Halvex 的 iPhone",
  mac: "Halvex 的 MacBook Air",
  designers: ["林珂", "周野", "佐藤"],
} as const;

export const second = 1000;
export const minute = 60 * second;
export const hour = 60 * minute;
export const day = 24 * hour;
