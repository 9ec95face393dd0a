import type { ChatLine } from "../model/lines.ts";
import type { ThreadInfo } from "./state.ts";

interface Exported {
  /** The Bot's name, where it is still listed. */
  name?: string;
  bot: string;
  lines: readonly ChatLine[];
  /** The reply threads of this Bot, by the line that they were opened under. */
  threads: readonly ThreadInfo[];
  /** Older messages were left out. */
  partial: boolean;
  now: number;
}

const timeText = (at: number): string => new Date(at).toLocaleString("zh-CN", { hourCycle: "h23" });

/** What a Bot wrote begins no message of somebody else's. */
const within = (text: string): string => text.replace(/^(?=## .* · )/gm, "\\");

/** A chat as Markdown, for people to keep. */
export function transcriptText({ name, bot, lines, threads, partial, now }: Exported): string {
  const files = (label: string, names: readonly string[]) =>
    names.length > 0 ? ["", `${label}：${names.join("、")}`] : [];
  const under = (id: string) =>
    threads
      .filter(({ from }) => from === id)
      .sort((one, other) => one.updatedAt - other.updatedAt)
      .flatMap(({ title }) => [`> 在这条下面开了线程：${title}`, ""]);

  const written = (line: ChatLine): string[] => {
    const time = line.at === undefined ? "" : timeText(line.at);
    switch (line.role) {
      case "user":
        return [
          `## 我 · ${time}`,
          "",
          ...(line.quote ? [`> ${line.quote}`, ""] : []),
          line.text || "（附件）",
          ...files("附件", line.files),
          "",
          ...under(line.id),
        ];
      case "bot": {
        const text = within(line.text.trim());
        const said = text !== "" || line.files.length > 0;
        return [
          ...(said
            ? [`## ${name ?? "Bot"} · ${time}`, "", text || "（文件）", ...files("文件", line.files), ""]
            : []),
          ...under(line.id),
        ];
      }
      case "ask":
        return [
          `> 问：${line.ask.question}（${line.ask.options.map(({ label }) => label).join(" / ")}）`,
          "",
        ];
      case "thread":
        return [`> 开了一个线程：${line.title}`, ""];
      default:
        return [];
    }
  };

  return [
    `# 和 ${name ?? bot} 的对话`,
    "",
    `导出于 ${timeText(now)}${partial ? "（太长了，只导出了最近的一部分）" : ""}`,
    "",
    ...lines.flatMap(written),
  ].join("\n");
}
