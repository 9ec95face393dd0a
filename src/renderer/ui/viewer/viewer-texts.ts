import { numbered } from "./marks.ts";
import type { Markup } from "./markup.ts";

/** What stands under the picture: its name, or what the tool at hand does. */
export function captionOf({ marks, marking, pen }: Markup, caption: string): string {
  if (!marking)
    return marks.length > 0 ? `${caption} · 有 ${marks.length} 处标注没发，点右上角标注按钮接着改` : caption;
  if (pen) return "画笔：按住拖动随手画";
  const places = numbered(marks).length;
  return places > 0
    ? `标了 ${places} 处，点编号可以改说明`
    : "点一下加一条评论，拖一下框出一块，按住 Shift 拖是画笔";
}

/** What the field asks for. */
export function placeholderOf({ marks, marking }: Markup, name: string): string {
  if (!marking) return `关于「${name}」的消息`;
  return marks.length > 0 ? "补充说明（可不填），回车连同标注一起发" : "对整张图的说明";
}
