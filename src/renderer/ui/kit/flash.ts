/** Makes a line stand out for a moment. */
export function flash(line: HTMLElement): void {
  const tint = "color-mix(in srgb, var(--accent) 14%, transparent)";
  const lit = { background: tint, boxShadow: `0 0 0 6px ${tint}`, borderRadius: "var(--r-xl)" };
  line.animate([lit, { ...lit, offset: 0.6 }, { borderRadius: "var(--r-xl)" }], 2000);
}
