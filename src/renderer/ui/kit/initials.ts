/** The letters that stand for a person, from the name of their computer; `two` takes both from a single word. */
export function initials(name: string | undefined, two = false): string {
  const words = name?.match(/[a-z]+/gi)?.slice(0, 2);
  if (words) {
    const letters = two && words.length === 1 ? words[0]!.slice(0, 2) : words.map((word) => word[0]).join("");
    return letters.toUpperCase();
  }
  const [first = "我"] = name?.trim() ?? "";
  return first;
}
