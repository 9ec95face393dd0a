import type { Attachment } from "../../app/model/attachments.ts";

/** Offers to say in so many words what the person seems to want. */
export interface Hint {
  /** By which it is known once the person has waved it away. */
  key: string;
  label: string;
  /** The draft that it writes. */
  text: string;
}

const skillWords = "导入这个技能：";

export function hintFor(draft: string, files: readonly Attachment[]): Hint | undefined {
  const text = draft.trim();
  if (/^https?:\/\/\S+$/.test(text)) {
    return { key: `url:${text}`, label: "保留这个链接作为参考", text: `保留这个链接作为参考：${text}` };
  }
  if (text.includes("---") && !text.startsWith(skillWords) && holdsSkill(text)) {
    const key = `skill:${text.length}:${text.slice(0, 80)}`;
    return { key, label: "导入这个技能", text: `${skillWords}\n${text}` };
  }
  const papers = text === "" ? files.filter(({ type }) => type !== "image") : [];
  if (papers.length === 0) return undefined;
  return {
    key: `file:${papers.map(({ id }) => id).join(",")}`,
    label: papers.length === 1 ? "保留这个文件作为参考" : "保留这些文件作为参考",
    text: `保留这个文件作为参考：${papers.map(({ name }) => name).join("、")}`,
  };
}

/** Whether lines with a name and a description stand between two rules, as at the head of a skill's file. */
const holdsSkill = (text: string): boolean =>
  text
    .split(/^---/m)
    .slice(1, -1)
    .some((head) => /^\s*\n/.test(head) && /^name:.*\S/m.test(head) && /^description:.*\S/m.test(head));
