/** The Bot behind every template address that nobody published here. */
export const template = {
  kind: "halvex-bot-template",
  version: 1,
  name: "晨报助手",
  look: { shape: "pebble", color: "sky" },
  about: "每天早上把我关心的几个领域整理成一页晨报，每条都附上出处。",
  files: { "SOUL.md": "说话简短，先给结论，再给出处。\n" },
  routines: [
    {
      name: "工作日晨报",
      message: "整理今天的晨报",
      schedule: JSON.stringify({ kind: "cron", expr: "0 8 * * 1-5" }),
      outcome: false,
      enabled: false,
    },
  ],
  skills: [],
  title: "新闻编辑",
};

/** A change to its own rules that a Bot asks for. */
export const proposal = {
  id: "p1",
  owner: "main",
  file: "SOUL.md",
  title: "说话再短一点",
  reason: "你说过两次回复太长了。",
  content: "先说结论。\n能一句话说完就不说两句。\n",
  status: "pending",
};
