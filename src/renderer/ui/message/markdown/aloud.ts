import { type Block, createReader } from "./blocks.ts";
import { type Inline, readInline, wordsOf } from "./inline.ts";
import { bare, shortUrl } from "./links.ts";

/** From the inside out: each pattern holds what has no more brackets in it. */
const parts: readonly (readonly [RegExp, string])[] = [
  [/\\(?:begin|end)\s*\{[^{}]*\}/g, " "],
  [/(\\(?:int|sum))_(?:\{([^{}]*)\}|(\w))\^(?:\{([^{}]*)\}|(\\[a-z]+|\w))/gi, " 从 $2$3 到 $4$5 $1 "],
  [/\\[dt]?frac\s*\{([^{}]*)\}\s*\{([^{}]*)\}/g, " $2 分之 $1 "],
  [/\\sqrt\s*\{([^{}]*)\}/g, " 根号 $1 "],
  [/\^(?:\{([^{}]*)\}|(\\[a-z]+|\w))/gi, " 的 $1$2 次方 "],
  [/(?:\\(?:text|math[a-z]+|operatorname)|_)\s*\{([^{}]*)\}/g, " $1 "],
];

const signs = new Map(
  [
    ["cdot times", "乘"],
    ["div", "除以"],
    ["pm", "正负"],
    ["approx", "约等于"],
    ["le leq", "小于等于"],
    ["ge geq", "大于等于"],
    ["ne neq", "不等于"],
    ["infty", "无穷大"],
    ["to", "趋向"],
    ["sum", "求和"],
    ["int", "积分"],
    ["left right quad qquad", ""],
  ].flatMap(([names = "", said = ""]) => names.split(" ").map((name) => [name, said] as const)),
);

/** So deep parts of a formula are read in parts. */
const deepest = 8;

/** A formula in words, as far as they are few. */
function formulaAloud(tex: string): string {
  let words = tex;
  for (let depth = 0; depth < deepest; depth++) {
    for (const [part, said] of parts) words = words.replace(part, said);
  }
  return words
    .replace(/\\([a-z]+)/gi, (_, name: string) => ` ${signs.get(name) ?? name} `)
    .replace(/[{}]/g, "")
    .replace(/\\.|[&_^]/g, " ")
    .replaceAll("-", " 减 ");
}

function pieceAloud(piece: Exclude<Inline, string>): string | undefined {
  if (piece.kind === "math") return formulaAloud(piece.text);
  if (piece.kind === "break") return "\n";
  return piece.kind === "link" && bare(piece.href, piece.children[0]) ? shortUrl(piece.href) : undefined;
}

/** A Markdown text as a person would read it out. */
export function aloud(text: string): string {
  const { blocks, references } = createReader()(text);
  const words = (text: string) => wordsOf(readInline(text, references), pieceAloud);
  const all = (blocks: readonly Block[]): string => blocks.map(say).join("\n");
  const say = (block: Block): string => {
    switch (block.kind) {
      case "rule":
        return "";
      case "code":
        return "代码";
      case "math":
        return formulaAloud(block.text);
      case "quote":
        return all(block.blocks);
      case "list":
        return block.items
          .map(({ done, blocks }, index) => {
            const number = block.start === undefined ? "" : `${block.start + index}. `;
            const state = done === undefined ? "" : done ? "已完成：" : "未完成：";
            return number + state + all(blocks);
          })
          .join("\n");
      case "table":
        return block.rows.map((row) => row.map(words).join("，")).join("\n");
      default:
        return words(block.text);
    }
  };
  return all(blocks).replace(/[^\S\n]+/g, " ");
}
