const pairs = [
  ["#2a78d6", "#3987e5"],
  ["#eb6834", "#d95926"],
  ["#1baf7a", "#199e70"],
  ["#eda100", "#c98500"],
  ["#e87ba4", "#d55181"],
  ["#008300", "#0ca30c"],
  ["#6250d6", "#9085e9"],
  ["#e34948", "#e66767"],
];

/** The colour of a series, a slice or a category, for both themes. */
export const hue = (index: number): string => `light-dark(${pairs[index % pairs.length]!.join(", ")})`;
