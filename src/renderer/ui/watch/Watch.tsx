import { useEffect, useRef, useState } from "react";
import { oneLine } from "../../../shared/visible.ts";
import { Button, IconButton } from "../kit/Button.tsx";
import { Confirm } from "../kit/Confirm.tsx";
import { Hint } from "../kit/Hint.tsx";
import { Icon } from "../kit/Icon.tsx";
import { Sheet } from "../kit/Sheet.tsx";
import { strayHost } from "../message/markdown/links.ts";
import { Bar } from "./Bar.tsx";
import { Recording, Review, Start } from "./Lesson.tsx";
import { pill } from "./pill.ts";
import { plainReason, signal } from "./reasons.ts";
import { Screen } from "./Screen.tsx";
import type { WatchSession, WatchTools } from "./session.ts";
import { teachMessage } from "./steps.ts";
import { useSession, useShown, useWatched } from "./useSession.ts";
import styles from "./Watch.module.css";

export interface WatchProps {
  /** Whose browser it is; nothing for a Bot that is gone. */
  name?: string;
  /** What the Bot does there now, in words; nothing while it rests. */
  doing?: string;
  tools: WatchTools;
  /** The person shows the Bot how something is done. */
  teach: boolean;
  /** Hands the Bot what it was taught. */
  onTaught(message: string): Promise<unknown>;
  onClose(): void;
}

/** A Bot's computer as it is now: to look at, to take over, and to show the Bot a task there. */
export function Watch({ name, doing, tools, teach, onTaught, onClose }: WatchProps) {
  const bot = name ?? "Bot";
  const session = useSession(tools);
  const phase = useWatched(session, "phase");
  const control = useWatched(session, "control");
  const recording = useWatched(session, "recording");
  const problem = useWatched(session, "problem");
  const steps = useWatched(session, "steps");
  const shown = useShown(session);
  const [stage, setStage] = useState<"start" | "teach" | "review" | "watch">(teach ? "start" : "watch");
  const [opening, setOpening] = useState(false);
  const [wrong, setWrong] = useState("");
  const [sent, setSent] = useState(false);
  const [full, setFull] = useState(false);
  const [draft, setDraft] = useState("");
  const [leaving, setLeaving] = useState(false);
  const bar = useRef<HTMLInputElement>(null);
  const mine = control === "mine";

  const open = () => {
    setWrong("");
    return session.open().catch((error) => setWrong(plainReason(error)));
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the screen opens
  useEffect(() => {
    if (!teach) void open();
  }, []);

  useEffect(() => {
    if (stage !== "teach" || phase !== "live") return;
    if (control === "mine" && !recording)
      session[session.snapshot().steps.length > 0 ? "resumeRecording" : "startRecording"]();
    if (control !== "off") return;
    // A service that keeps refusing is not asked without a pause.
    const again = setTimeout(() => void session.take(), problem ? 3000 : 0);
    return () => clearTimeout(again);
  }, [stage, phase, control, recording, problem, session]);

  const begin = async (address?: string) => {
    setOpening(true);
    setWrong("");
    try {
      if (address) await session.request("POST", "/tabs/open", { url: address });
      setStage("teach");
      await session.open();
    } catch (error) {
      session.setSteps(() => []);
      setWrong(error instanceof Error && error.message ? plainReason(error) : "打不开");
    }
    setOpening(false);
  };

  const finish = () => {
    session.stopRecording();
    setStage("review");
    void session.give();
  };

  const send = (title: string, when: string) => {
    setSent(true);
    void onTaught(teachMessage(title, when, steps, session.snapshot().css?.width));
  };
  // Whoever has closed it by then may be watching the next Bot.
  useEffect(() => {
    if (!sent) return;
    const closing = setTimeout(onClose, 900);
    return () => clearTimeout(closing);
  }, [sent, onClose]);

  /** Asks before a lesson is lost. */
  const leave = () => {
    if (!sent && steps.some(({ kind }) => kind !== "open")) setLeaving(true);
    else onClose();
  };

  const stepBack = () => {
    if (bar.current && document.activeElement === bar.current) void session.press("Escape");
    else if (full) setFull(false);
    else leave();
  };

  const [tone, label] = pill({ phase, control, shown, bot, doing });
  return (
    <Sheet label={`${bot} 的电脑`} onClose={leave} onEscape={stepBack}>
      <div className={styles.frame} data-full={full || undefined} data-small={stage === "start" || undefined}>
        <header className={styles.head}>
          <div className={styles.title}>
            <Icon name="monitor" />
            <h1>{bot} 的电脑</h1>
            {stage !== "start" && (
              <span className={styles.pill} data-tone={tone} role="status">
                {label}
              </span>
            )}
          </div>
          <div className={styles.actions}>
            <PageName session={session} />
            {stage !== "start" && phase === "live" && <Bars session={session} />}
            {stage === "watch" && phase === "live" && (
              <>
                {mine ? (
                  <Button size={28} tone="main" onClick={() => void session.give()}>
                    交还给 {bot}
                  </Button>
                ) : (
                  <Hint
                    side="bottom"
                    label={
                      control === "other"
                        ? "另一台设备正在操作，接管后它那边会停下"
                        : `接管后 ${bot} 先停手，你点画面就是在它的浏览器里点`
                    }
                  >
                    <Button
                      size={28}
                      tone="main"
                      icon="hand"
                      disabled={control === "working"}
                      onClick={() => void session.take()}
                    >
                      {control === "working" ? "正在接管…" : "接管"}
                    </Button>
                  </Hint>
                )}
                <Button size={28} icon="record" onClick={() => setStage("teach")}>
                  录下来教它
                </Button>
              </>
            )}
            {stage === "teach" && (
              <Button size={28} tone="danger" disabled={steps.length === 0} onClick={finish}>
                录完了{steps.length > 0 && `（${steps.length} 步）`}
              </Button>
            )}
          </div>
          <div className={styles.corner}>
            {stage !== "start" && (
              <IconButton
                name={full ? "shrink" : "expand"}
                label={full ? "退出全屏" : "全屏"}
                hint={full ? "退出全屏（Esc）" : "全屏"}
                onClick={() => setFull(!full)}
              />
            )}
            <IconButton name="close" label="关闭" hint="关闭（Esc）" onClick={leave} />
          </div>
        </header>
        {stage === "start" ? (
          <Start name={name ?? "它"} problem={wrong} opening={opening} onBegin={(url) => void begin(url)} />
        ) : (
          <div className={styles.body}>
            <div className={styles.main}>
              <Screen
                session={session}
                bot={bot}
                busy={tone === "busy"}
                onPressed={() => bar.current?.focus()}
                onRetry={() => void open()}
              />
              {mine && stage !== "review" && (
                <Bar session={session} ref={bar} draft={draft} onDraft={setDraft} />
              )}
              {(problem || wrong) && (
                <p className={styles.problem} role="alert">
                  {problem || wrong}
                </p>
              )}
            </div>
            {stage === "teach" && <Recording session={session} />}
            {stage === "review" && (
              <Review
                session={session}
                name={name ?? "它"}
                sent={sent}
                onResume={() => setStage("teach")}
                onSend={send}
              />
            )}
          </div>
        )}
      </div>
      {leaving && (
        <Confirm
          title={`还没教给 ${bot}，现在关掉？`}
          action="关掉"
          danger
          onCancel={() => setLeaving(false)}
          onConfirm={onClose}
        >
          录下的步骤会丢掉。
        </Confirm>
      )}
    </Sheet>
  );
}

function PageName({ session }: { session: WatchSession }) {
  const { url, title } = useWatched(session, "page");
  if (!url) return null;
  // A page may call itself by the address of another one.
  const name = title && !strayHost(url, title) ? title : oneLine(url);
  return (
    <Hint label={oneLine(url)} side="bottom">
      <span className={styles.page}>{name}</span>
    </Hint>
  );
}

function Bars({ session }: { session: WatchSession }) {
  const { bars, level, text } = signal(useWatched(session, "latency"));
  return (
    <Hint label={text} side="bottom">
      <span className={styles.bars} data-level={level} role="img" aria-label={text}>
        {[1, 2, 3].map((bar) => (
          <i key={bar} data-lit={bar <= bars || undefined} />
        ))}
      </span>
    </Hint>
  );
}
