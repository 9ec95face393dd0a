import { unturned } from "../../../../shared/read.ts";

/** The names of characters that people and Bots write. */
const names: Readonly<Record<string, string>> = Object.fromEntries(
  (
    "amp & lt < gt > quot \" apos ' copy © reg ® trade ™ hellip … mdash — ndash – middot · bull • " +
    "lsquo ‘ rsquo ’ ldquo “ rdquo ” laquo « raquo » times × divide ÷ plusmn ± minus − deg ° micro µ " +
    "larr ← rarr → uarr ↑ darr ↓ harr ↔ rArr ⇒ le ≤ ge ≥ ne ≠ asymp ≈ infin ∞ sum ∑ radic √ pi π " +
    "alpha α beta β gamma γ delta δ Delta Δ lambda λ mu μ sigma σ omega ω Omega Ω " +
    "cent ¢ pound £ yen ¥ euro € sect § para ¶ dagger † frac12 ½ frac14 ¼ sup2 ² sup3 ³ check ✓ hearts ♥"
  )
    .split(" ")
    .flatMap((name, index, all) => (index % 2 ? [] : [[name, all[index + 1]!]])),
);

const entity = /&(?:#x([\da-f]{1,6})|#(\d{1,7})|nbsp|([a-z]+\d*));/iy;

/** The character that is written as an entity at this place. */
export function entityAt(text: string, at: number): { text: string; to: number } | undefined {
  entity.lastIndex = at;
  const [whole, hex, decimal, name] = entity.exec(text) ?? [];
  if (whole === undefined) return undefined;
  const to = at + whole.length;
  if (name) return Object.hasOwn(names, name) ? { text: names[name]!, to } : undefined;
  if (!hex && !decimal) return { text: "\u00a0", to };
  const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
  const known = code > 0 && code < 0x110000 && (code < 0xd800 || code > 0xdfff);
  return { text: known ? unturned(String.fromCodePoint(code)) : "\ufffd", to };
}

/** An address or a title without its backslashes and entities. */
export const unescaped = (text: string): string =>
  text.replace(/\\([!-/:-@[-`{-~])/g, "$1").replace(/&#?\w+;/g, (whole) => entityAt(whole, 0)?.text ?? whole);
