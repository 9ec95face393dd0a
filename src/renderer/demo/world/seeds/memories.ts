/**
 * One thing remembered about the user or the work, with the file it stands in.
 */
interface Memory {
  /**
   * Starts with the kind; after the colon comes a number, or the file's name for a reference,
   * which keeps ids apart within a kind.
   */
  id: string;
  kind: "shared" | "user" | "memory" | "reference";
  file: string;
  text: string;
  about?: string;
  saved?: string;
}

export const memories: readonly Memory[] = [
  { id: "shared:1", kind: "shared", file: "about-user.md", text: "用户叫林夏，住在东京，时区 Asia/Tokyo。" },
  { id: "user:1", kind: "user", file: "USER.md", text: "回复先说结论，再说原因。" },
  { id: "user:2", kind: "user", file: "USER.md", text: "晚上十点以后不要发提醒。" },
  {
    id: "memory:1",
    kind: "memory",
    file: "MEMORY.md",
    text: "官网改版定在 12 月 15 日上线，设计稿由周野负责。",
  },
  {
    id: "reference:brand.md",
    kind: "reference",
    file: "references/brand.md",
    text: "品牌用色、字体和标志的用法",
    about: "做海报、幻灯片之前看",
    saved: "2026-11-20",
  },
];
