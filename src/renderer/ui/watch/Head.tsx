/*
 * Draws the header of the watch dialog: whose browser it is, which page is open, how good the
 * connection is, and the buttons that fit the moment. The lesson's stage comes from the parent,
 * while phase, control, steps, page and latency are read from the session. Stage and phase
 * together choose what appears. Taking and giving back control go straight to the session;
 * teaching, finishing and full screen are left to the parent's callbacks.
 */
import { oneLine } from "../../../shared/visible.ts";
import { Button, IconButton } from "../kit/Button.tsx";
import { Hint } from "../kit/Hint.tsx";
import { Icon } from "../kit/Icon.tsx";
import { CloseButton } from "../kit/Sheet.tsx";
import { pageName } from "./page-name.ts";
import type { Tone } from "./pill.ts";
import { signal } from "./reasons.ts";
import type { WatchSession } from "./session.ts";
import { useWatched } from "./useSession.ts";
import styles from "./Watch.module.css";

/** How far a lesson has come; "watch" without one. */
export type Stage = "start" | "teach" | "review" | "watch";

interface HeadProps {
  session: WatchSession;
  bot: string;
  /** Who acts there now. */
  tone: Tone;
  label: string;
  /**
   * At "start" the status pill, the signal bars and the full screen button are gone. "watch"
   * offers control and recording, "teach" offers finishing, and "review" has no action button of
   * its own.
   */
  stage: Stage;
  /**
   * Only chooses the icon and words of the toggle; the parent holds the state and changes it in
   * `onFull`.
   */
  full: boolean;
  onTeach(): void;
  onFinish(): void;
  onFull(): void;
}

/** Whose browser it is, who works there, and what can be done about it. */
export function Head(props: HeadProps) {
  const { session, bot, tone, label, stage, full, onTeach, onFinish, onFull } = props;
  // The signal bars and the "watch" buttons need a live picture. The finish button does not, so a
  // lesson can be ended while the connection is down.
  const phase = useWatched(session, "phase");
  // "mine" shows the button that gives control back, and any other value shows the one that takes
  // it. "working" disables that button while the request runs, and "other" changes only its hint.
  const control = useWatched(session, "control");
  // With no steps the finish button is disabled and shows no count; with three it adds the number
  // 3 in brackets.
  const steps = useWatched(session, "steps");
  return (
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
            {control === "mine" ? (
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
            <Button size={28} icon="record" onClick={onTeach}>
              录下来教它
            </Button>
          </>
        )}
        {stage === "teach" && (
          <Button size={28} tone="danger" disabled={steps.length === 0} onClick={onFinish}>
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
            onClick={onFull}
          />
        )}
        <CloseButton hint="关闭（Esc）" />
      </div>
    </header>
  );
}

/** Whose page it is, and only then what it calls itself: the person may be about to sign in there. */
function PageName({ session }: { session: WatchSession }) {
  const page = useWatched(session, "page");
  // Without an address there is nothing to name, so the hint is left out too.
  if (!page.url) return null;
  const { site, title } = pageName(page);
  // The site stands first and in bold, isolated as left-to-right so that a title in another
  // direction cannot reorder it. The hint holds the address put through `oneLine`, and an empty
  // title adds no element.
  return (
    <Hint label={oneLine(page.url)} side="bottom">
      <span className={styles.page}>
        <b>
          <bdi dir="ltr">{site}</bdi>
        </b>
        {title && <span>{title}</span>}
      </span>
    </Hint>
  );
}

/**
 * `Head` mounts this only with a live phase and outside the "start" stage, so latency is not read
 * here at other times.
 */
function Bars({ session }: { session: WatchSession }) {
  // `bars` is how many of the three are lit: 2 lights the first two, and the third gets no
  // `data-lit` attribute at all. The bars carry no words, so `text` serves as both the hint and
  // the accessible name.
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
