/*
 * Runs the work it is given once per turn and shows how it goes: progress, a failure with a retry,
 * or a word about the connection when it takes long. Success calls `onDone`, though not before a
 * shortest time has passed. A retry raises `turn`, which cleans up the old turn and starts the
 * work anew.
 */
import { useEffect, useRef, useState } from "react";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { usePage, useSource } from "../kit/page.ts";
import { Walker } from "../kit/Walker.tsx";
import styles from "./Onboarding.module.css";

interface WakeProps {
  /** The headings: while it goes on, and after a failure. */
  waking: string;
  failed: string;
  /**
   * A retry calls it again, so it must bear being run more than once.
   */
  run(onStep: (text: string) => void): Promise<void>;
  onDone(): void;
}

const atLeast = 1600;
/** After this nobody is left without a word and a way out. */
const patience = 15_000;

/** Waits for the Bot to be there. */
export function Wake({ waking, failed, run, onDone }: WakeProps) {
  const [turn, setTurn] = useState(0);
  // Empty until the work reports something. Any text changes the heading and holds back the notice
  // about the connection.
  const [step, setStep] = useState("");
  const { problem, beside } = useActing();
  const link = useSource(usePage().link);
  const [late, setLate] = useState(false);
  // Lets the effect reach the newest callbacks without depending on them. `Onboarding` makes a new
  // `run` in each render, which as a dependency would start the work over each time.
  const work = useRef({ run, onDone });
  work.current = { run, onDone };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once a turn
  useEffect(() => {
    const began = Date.now();
    // Belongs to this turn alone: a failure that arrives after the cleanup is swallowed instead of
    // being rethrown to `beside`.
    let open = true;
    let ending: ReturnType<typeof setTimeout> | undefined;
    // Changes only what is shown; the work goes on.
    const timer = setTimeout(() => setLate(true), patience);
    void beside(
      () =>
        work.current.run(setStep).catch((error) => {
          // Whoever has gone ahead sees for themselves.
          if (open) throw error;
        }),
      () => {
        // Keeps the screen from merely flashing by: work done after 400 ms waits 1200 more, work
        // done after 2000 ms waits 0.
        ending = setTimeout(() => work.current.onDone(), Math.max(0, began + atLeast - Date.now()));
      },
    );
    // Runs before a retry and on unmounting. It doesn't stop the work itself.
    return () => {
      open = false;
      clearTimeout(timer);
      clearTimeout(ending);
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
                // Gives the new turn its own full patience before the notice may show.
                setLate(false);
                setTurn(turn + 1);
              }}
            >
              重试
            </Button>
          </div>
        </>
      ) : late && link.phase !== "ready" && !step ? (
        <>
          <p>
            {link.waking
              ? "它的电脑还在启动，再等一会儿。"
              : "现在连不上它的电脑，检查一下网络。连上之后会自己接着来。"}
          </p>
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
