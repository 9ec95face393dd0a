import { Icon } from "../kit/Icon.tsx";
import type { CardProps } from "./card-place.ts";
import { Frame } from "./parts/Frame.tsx";
import styles from "./Task.module.css";

/** What the Bot has done of a task, and what is still to do. */
export function TaskCard({ card: { title, items } }: CardProps<"task">) {
  const done = items.filter((item) => item.done).length;
  return (
    <Frame label={title}>
      <header className={styles.head}>
        <b>{title}</b>
        <span>
          {done}/{items.length}
        </span>
      </header>
      <ul className={styles.items}>
        {items.map(({ text, done }, index) => (
          <li key={index} data-done={done || undefined}>
            <span className={styles.box} role="img" aria-label={done ? "已完成" : "未完成"}>
              {done && <Icon name="check" size={11} stroke={2} />}
            </span>
            {text}
          </li>
        ))}
      </ul>
    </Frame>
  );
}
