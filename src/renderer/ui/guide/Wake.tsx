import { useEffect, useRef, useState } from "react";
import { messageOf } from "../../../shared/scrub.ts";
import { Button } from "../kit/Button.tsx";
import { useReady } from "../kit/page.ts";
import { Walker } from "../kit/Walker.tsx";
import styles from "./Onboarding.module.css";

interface WakeProps {
  /** The headings: while it goes on, and after a failure. */
  waking: string;
  failed: string;
  run(onStep: (text: string) => void): Promise<void>;
  onDone(): void;
}

const atLeast = 1600;
/** After this nobody is left without a word and a way out. */
const patience = 15_000;

/** Waits for the Bot to be there. */
export function Wake({ waking, failed, run, onDone }: WakeProps) {
  const [turn, setTurn] = useState(0);
  const [step, setStep] = useState("");
  const [problem, setProblem] = useState("");
  const ready = useReady();
  const [late, setLate] = useState(false);
  const work = useRef({ run, onDone });
  work.current = { run, onDone };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once a turn
  useEffect(() => {
    let open = true;
    setLate(false);
    const timer = setTimeout(() => setLate(true), patience);
    const began = Date.now();
    work.current
      .run((text) => open && setStep(text))
      .then(
        () => setTimeout(() => open && work.current.onDone(), Math.max(0, began + atLeast - Date.now())),
        (error) => open && setProblem(messageOf(error)),
      );
    return () => {
      open = false;
      clearTimeout(timer);
    };
  }, [turn]);

  return (
    <section className={styles.copy} role="status">
      <Walker size={44} label="正在唤醒" />
      <h1>{problem ? failed : step ? "正在把 Bot 装到这台 Mac 上…" : waking}</h1>
      {problem ? (
        <>
          <p>{problem}</p>
          <div className={styles.again}>
            <Button onClick={onDone}>先进去看看</Button>
            <Button
              tone="main"
              onClick={() => {
                setProblem("");
                setTurn(turn + 1);
              }}
            >
              重试
            </Button>
          </div>
        </>
      ) : late && !ready && !step ? (
        <>
          <p>现在连不上 Bot 的电脑，检查一下网络。连上之后会自己接着来。</p>
          <div className={styles.again}>
            <Button onClick={onDone}>先进去看看</Button>
          </div>
        </>
      ) : (
        <p>
          {step
            ? `${step}。第一次要一两分钟，之后 Bot 和对话都在你自己的电脑上。`
            : "第一次要十几秒。进去之后，它会先跟你打招呼。"}
        </p>
      )}
    </section>
  );
}
