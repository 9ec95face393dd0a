/*
 * Shows the sampled looks in a section for each listed mood, and below them one look at several
 * small sizes. The button plays the moods again by way of React's keys: the counter is part of
 * each section's key, so raising it mounts the avatars anew and their animations start from the
 * beginning.
 */
import { useState } from "react";
import { colorNames, type Look, shapes } from "../../app/model/looks.ts";
import type { Mood } from "../../app/model/mood.ts";
import { Avatar } from "./Avatar.tsx";
import styles from "./AvatarLab.module.css";
import { Button } from "./Button.tsx";

/**
 * The order here is the order on the page. The type doesn't ask for completeness, so a new mood
 * has to be added by hand; each may stand here once, as it is part of a key.
 */
const moods: readonly { mood: Mood; label: string; note: string }[] = [
  { mood: "idle", label: "空闲", note: "11 秒一轮：轻晃，偶尔转身看一眼，眨眼" },
  { mood: "thinking", label: "思考", note: "还没动手：左右歪头、抬头，眼睛往上看" },
  { mood: "searching", label: "四处查找", note: "搜网页时：左右转头找，眼睛跟着扫" },
  { mood: "reading", label: "阅读", note: "读网页、读文件时：微微低头，眼睛一行行往右移" },
  { mood: "writing", label: "记下来", note: "写文件时：低头，一下下点头" },
  {
    mood: "working",
    label: "干活",
    note: "跑命令、点页面、在你电脑上操作：左右看、小跳、低头、跳起来转一圈",
  },
  { mood: "typing", label: "输入中", note: "正在出字：轻轻上下弹" },
  { mood: "waiting", label: "等你", note: "有命令等你批准：抬头前倾、歪着看你" },
  { mood: "listening", label: "聆听", note: "你在给它打字：身子前倾看着输入框，轻轻点头" },
  { mood: "done", label: "完成", note: "一轮做完：蹲一下跳起来转一圈，眯眼笑，然后回到空闲" },
  { mood: "failed", label: "失败", note: "没做成：歪着耷拉一下，眼睛往下看，再缓过来" },
];

/**
 * Steps through the colours by three, so that neighbours differ: places 0, 1 and 2 take the names
 * at 1, 4 and 7, wrapping at the end of the list. The last row on the page reads `samples[8]`, so
 * `shapes` needs at least nine entries.
 */
const samples = shapes.map(
  (shape, place): Look => ({
    shape,
    color: shape === "halvex" ? "ink" : colorNames[(3 * place + 1) % colorNames.length]!,
  }),
);

/** Every shape in every mood, side by side. */
export function AvatarLab() {
  // One press turns the key "idle 0" into "idle 1". The row of sizes lies outside the keyed
  // sections and isn't played again.
  const [replay, setReplay] = useState(0);
  return (
    <main className={styles.lab}>
      <header className={styles.head}>
        <h1>头像动效</h1>
        <Button size={28} onClick={() => setReplay(replay + 1)}>
          再播一次
        </Button>
        <span className={styles.note}>点一下任意头像是「戳」</span>
      </header>
      {moods.map(({ mood, label, note }) => (
        <section key={`${mood} ${replay}`} className={styles.mood}>
          <h2>
            {label} <span className={styles.note}>{note}</span>
          </h2>
          <div className={styles.row}>
            {samples.map((look) => (
              <Avatar key={look.shape} look={look} size={72} mood={mood} />
            ))}
          </div>
        </section>
      ))}
      <div className={styles.row}>
        {[16, 20, 24, 28, 32, 48].map((size) => (
          <Avatar key={size} look={samples[8]!} size={size} mood="working" />
        ))}
      </div>
    </main>
  );
}
