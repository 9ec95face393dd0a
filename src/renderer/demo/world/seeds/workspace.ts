/** The Bots' workspace, path to text, in the order in which it changed. */
export const demoWorkspace: ReadonlyMap<string, string> = new Map([
  [
    "out/东京天气.csv",
    `日期,天气,最高,最低,降水概率
2026/11/24,晴,14,7,0%
2026/11/25,晴,15,8,0%
2026/11/26,多云,18,9,10%
2026/11/27,小雨,17,11,70%
`,
  ],
  [
    "notes/会议纪要.md",
    `# 设计评审

## 结论

- 首页用新的导航，旧版保留到月底。
- 设置页从九组合并成五组。

## 待办

- [ ] 周野：周五前补上新手引导的空白页
`,
  ],
  ["out/报价对比.xlsx", ""],
  ["AGENTS.md", "# 规则\n\n（演示）\n"],
  [
    "skills/weekly/SKILL.md",
    "---\nname: weekly\ndescription: 写周报\n---\n\n按项目列出这周做完的事和下周的安排。\n",
  ],
]);
