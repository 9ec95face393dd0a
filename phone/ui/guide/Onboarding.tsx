import { useCallback, useState } from "react";
import { primaryOf } from "../../../src/renderer/ui/entry/first-run.ts";
import { Connectors } from "../../../src/renderer/ui/guide/Connectors.tsx";
import styles from "../../../src/renderer/ui/guide/Onboarding.module.css";
import { Computer, Crew, Meet } from "../../../src/renderer/ui/guide/Pictures.tsx";
import { workAreas } from "../../../src/renderer/ui/guide/steps.ts";
import { Wake } from "../../../src/renderer/ui/guide/Wake.tsx";
import { Button, WordButton } from "../../../src/renderer/ui/kit/Button.tsx";
import { useStore } from "../../store/store.ts";

export interface OnboardingProps {
  /** Nobody has talked to the primary Bot yet. */
  fresh: boolean;
  onDone(): void;
}

const steps = [
  { id: "meet", title: "认识一下 Halvex Bot", picture: <Meet /> },
  {
    id: "computer",
    title: "它有自己的电脑，工作方式和你一样",
    text: "开网页、查资料、用你连上的应用。云电脑一直开着，你合上电脑它也在做。",
    picture: <Computer />,
  },
  {
    id: "jobs",
    title: "给每个 Bot 一份工作",
    text: "一个 Bot 管一件事，到点自己去做，做完把结果放在对话里。",
    picture: <Crew settled={false} />,
  },
  {
    id: "role",
    title: "你主要会处理哪类工作？",
    text: "它会按这个推荐先连哪些应用、先替你做什么。之后随时能改。",
    picture: <Crew settled />,
  },
  {
    id: "connect",
    title: "连接你的应用",
    text: "它用你授权的应用干活，令牌只存在你的云电脑上。之后随时能在「连接应用」里加。",
    picture: <Crew settled />,
  },
] as const;

/** Introduces the Bot to somebody new, and wakes it. */
export function Onboarding({ fresh, onDone }: OnboardingProps) {
  const [, store] = useStore(() => undefined);
  const [at, setAt] = useState(0);
  const [area, setArea] = useState<string>();
  const [linked, setLinked] = useState<readonly string[]>([]);
  const work = workAreas.find(({ id }) => id === area);
  const hear = useCallback((names: readonly string[]) => setLinked(names), []);
  const step = steps[at];

  if (!step) {
    const wake = async () => {
      const primary = primaryOf(store.snapshot());
      if (!fresh || primary === undefined) return;
      await store.kickoff(primary, { role: work?.label, connected: linked });
      store.select(primary);
    };
    return (
      <main className={styles.guide}>
        <Wake whom="你的电脑" run={wake} onDone={onDone} />
      </main>
    );
  }
  const onwards = { role: work ? "继续" : "跳过", connect: linked.length > 0 ? "继续" : "暂时跳过" };
  return (
    <main className={styles.guide}>
      <div className={styles.stage} aria-hidden="true">
        {step.picture}
      </div>
      <section className={styles.copy} key={step.id}>
        <h1>{step.title}</h1>
        {"text" in step && <p>{step.text}</p>}
        {step.id === "role" && (
          <div className={styles.areas}>
            {workAreas.map(({ id, label }) => (
              <button
                key={id}
                type="button"
                aria-pressed={id === area}
                onClick={() => setArea(id === area ? undefined : id)}
              >
                {label}
              </button>
            ))}
          </div>
        )}
        {step.id === "connect" && <Connectors wanted={work?.apps} onLinked={hear} />}
      </section>
      <footer className={styles.foot}>
        <span className={styles.side}>
          {at === 0 ? (
            <WordButton onClick={onDone}>跳过引导</WordButton>
          ) : (
            <Button size={36} onClick={() => setAt(at - 1)}>
              返回
            </Button>
          )}
        </span>
        <span className={styles.dots} aria-hidden="true">
          {steps.map(({ id }) => (
            <i key={id} data-now={id === step.id || undefined} />
          ))}
        </span>
        <span className={styles.side}>
          <Button size={36} tone="main" onClick={() => setAt(at + 1)}>
            {step.id === "role" || step.id === "connect" ? onwards[step.id] : "下一步"}
          </Button>
        </span>
      </footer>
    </main>
  );
}
