/** Skills that the Bots learned from working with the person, name to whole file. */
export const learnedSkills: readonly [name: string, content: string][] = [
  [
    "weekly-digest",
    `---
name: weekly-digest
description: 每周一把行业新闻整理成五条，附上原文链接
---

1. 从每天的摘要里挑出后来还有进展的五条。
2. 按话题归到一起，每个话题不超过三句话。
3. 最后列出下周要留意的日期。
`,
  ],
  [
    "hk-close",
    `---
name: hk-close
description: 港股收盘后列出自选股的涨跌
---

1. 16:10 以后再取收盘价，早了会拿到盘中价。
2. 涨跌各列前五，停牌的单独写一行。
3. 用行情卡片给用户看，不要贴长表格。
`,
  ],
];

export const skillDraft = {
  id: "d1",
  skillName: "meeting-notes",
  summary: "开完会把录音整理成结论和待办",
  content: `---
name: meeting-notes
description: 把会议录音整理成纪要
---

1. 先写结论，再写讨论过程。
2. 待办写清谁做、什么时候做完。
3. 发出去之前给用户看一遍。
`,
};
