/** The letters that stand for a person, from the name of their computer. */
export function initials(name: string | undefined): string {
  const words = name?.match(/[a-z]+/gi)?.slice(0, 2);
  if (words) return words.map((word) => word[0]!.toUpperCase()).join("");
  const [first = "我"] = name?.trim() ?? "";
  return first;
}
