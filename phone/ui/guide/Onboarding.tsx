import { useCallback, useState } from "react";
import { brandLook } from "../../../src/renderer/app/model/looks.ts";
import { primaryOf } from "../../../src/renderer/ui/entry/first-run.ts";
import { Connectors } from "../../../src/renderer/ui/guide/Connectors.tsx";
import styles from "../../../src/renderer/ui/guide/Onboarding.module.css";
import { Computer, Crew, Meet } from "../../../src/renderer/ui/guide/Pictures.tsx";
import { workAreas } from "../../../src/renderer/ui/guide/steps.ts";
import { Wake } from "../../../src/renderer/ui/guide/Wake.tsx";
import { Avatar } from "../../../src/renderer/ui/kit/Avatar.tsx";
import { Button, WordButton } from "../../../src/renderer/ui/kit/Button.tsx";
import { usePhone } from "../../../src/renderer/ui/kit/page.ts";
import { useStore } from "../../store/store.ts";

export interface OnboardingProps {
  /** Nobody has talked to the primary Bot yet. */
  fresh: boolean;
  onDone(): void;
}

const allSteps = [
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
  {
    id: "notify",
    title: "允许推送通知？",
    text: "Bot 做完事、需要你批准的时候提醒你。App 在前台时不打扰。",
  },
] as const;

/** Introduces the Bot to somebody new, and wakes it. */
export function Onboarding({ fresh, onDone }: OnboardingProps) {
  const [, store] = useStore(() => undefined);
  const phone = usePhone();
  const [steps] = useState(() =>
    allSteps.filter(({ id }) => id !== "notify" || (!phone && "Notification" in globalThis)),
  );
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
        <Wake waking="正在唤醒你的电脑…" failed="没能叫醒你的电脑" run={wake} onDone={onDone} />
      </main>
    );
  }
  const next = () => setAt(at + 1);
  const onwards = { role: work ? "继续" : "跳过", connect: linked.length > 0 ? "继续" : "暂时跳过" };
  return (
    <main className={styles.guide}>
      {"picture" in step && (
        <div className={styles.stage} aria-hidden="true">
          {step.picture}
        </div>
      )}
      <section className={styles.copy} key={step.id}>
        {step.id === "notify" && (
          <span className={styles.badge} aria-hidden="true">
            <Avatar look={brandLook} size={112} />
            <i>1</i>
          </span>
        )}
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
            <Button size={36} value={step.id} onClick={() => setAt(at - 1)}>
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
          {step.id === "notify" ? (
            <>
              <Button size={36} onClick={next}>
                稍后
              </Button>
              <Button
                size={36}
                tone="main"
                onClick={() => {
                  store.setPrefs({ notify: true });
                  next();
                }}
              >
                开启通知
              </Button>
            </>
          ) : (
            <Button size={36} tone="main" value={step.id} onClick={next}>
              {step.id === "role" || step.id === "connect" ? onwards[step.id] : "下一步"}
            </Button>
          )}
        </span>
      </footer>
    </main>
  );
}
