/*
 * Shows the three panels of a lesson: choosing where to begin, watching the steps arrive, and
 * checking them before they are sent. The recorded steps live in the session, so the recording and
 * review panels read the same list and edits made in review change it there. The lesson's names
 * and its progress belong to the parent, which gets changes through callbacks. Only the address
 * being typed is kept by the start panel, through `useWords`.
 */
import { string } from "../../../shared/read.ts";
import { Button, IconButton, WordButton } from "../kit/Button.tsx";
import { classes } from "../kit/classes.ts";
import { Field } from "../kit/Field.tsx";
import { Hint } from "../kit/Hint.tsx";
import { Icon } from "../kit/Icon.tsx";
import { intoView } from "../kit/into-view.ts";
import { useWords } from "../kit/words.ts";
import styles from "./Lesson.module.css";
import type { WatchSession } from "./session.ts";
import { most, stepText } from "./steps.ts";
import type { Names } from "./useLesson.ts";
import { useWatched } from "./useSession.ts";

interface StartProps {
  name: string;
  /** What went wrong with the last try. */
  problem: string;
  /**
   * Blocks both ways to begin while a page is being opened, so a second try cannot overlap the
   * first.
   */
  opening: boolean;
  /** So many steps of an earlier lesson were not handed over. */
  left: number;
  onResume(): void;
  /** With an address, or on the page that is open. */
  onBegin(address?: string): Promise<boolean>;
}

/** Where a lesson begins. */
export function Start({ name, problem, opening, left, onResume, onBegin }: StartProps) {
  // The field starts with the scheme already in it, and `forget` drops the kept words once they
  // have served.
  const [address, setAddress, forget] = useWords("lesson address", "https://", string);
  const typed = address.trim();
  const wanted = /^https?:\/\//.test(typed) ? typed : `https://${typed}`;
  // The untouched prefix is 8 characters long and passes the length check, but it has no host and
  // fails to parse. Three letters alone would parse as a host, and the length check stops those.
  const ready = !opening && typed.length >= 4 && URL.canParse(wanted);
  // Without an argument the lesson begins on the page that is already open, whatever the field
  // says.
  const begin = async (from?: string) => {
    // The address is forgotten only after success, so a failed try leaves it in the field to be
    // corrected.
    if (await onBegin(from)) forget();
  };
  return (
    <form
      className={styles.start}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a new page over the app.
        event.preventDefault();
        // Submits the completed address, not the raw text.
        if (ready) void begin(wanted);
      }}
    >
      <Icon name="teach" size={28} />
      <h2>教 {name} 做一件事</h2>
      <p>在它的浏览器里亲手做一遍，它会把步骤记成一个技能。密码这类内容不会发给它。</p>
      <label>
        从哪个网址开始
        <Field autoFocus value={address} onChange={({ target }) => setAddress(target.value)} />
      </label>
      {problem && (
        <p className={styles.problem} role="alert">
          {problem}
        </p>
      )}
      {left > 0 && (
        <p>
          上次录的步骤还没教给它。从头录的话，那 {left} 步就不留了。
          <WordButton onClick={onResume}>接着上次的</WordButton>
        </p>
      )}
      <div className={styles.actions}>
        <Button disabled={opening} onClick={() => void begin()}>
          用它现在开着的页面
        </Button>
        <Button type="submit" tone="main" disabled={!ready}>
          {opening ? "正在打开…" : "开始"}
        </Button>
      </div>
    </form>
  );
}

/** The steps so far, while they are recorded. */
export function Recording({ session }: { session: WatchSession }) {
  // Only the last item carries the `intoView` ref. When a step is added, React attaches the ref to
  // the new item, which brings it into view. The notice about the limit appears as soon as the
  // list holds `most` steps.
  const steps = useWatched(session, "steps");
  return (
    <aside className={styles.side}>
      <h2>
        <i className={styles.live} />
        正在记步骤
      </h2>
      <p>在左边点页面、在下面输入，每一步都会记在这里。</p>
      <ol className={styles.steps}>
        {steps.map((step, index) => (
          <li key={step.id} ref={index === steps.length - 1 ? intoView : undefined}>
            {stepText(step)}
          </li>
        ))}
      </ol>
      {steps.length >= most && <p role="status">已经记满 {most} 步，后面做的不会再记。</p>}
    </aside>
  );
}

interface ReviewProps {
  session: WatchSession;
  name: string;
  /**
   * Disables both resuming and sending, so the same lesson cannot be sent twice from here.
   */
  sent: boolean;
  onResume(): void;
  /**
   * Held by the parent. Each keystroke hands back a copy with one field replaced, so the other
   * keeps its value.
   */
  names: Names;
  onNames(names: Names): void;
  /**
   * Can be pressed only while at least one step is left; the names may be empty.
   */
  onSend(): void;
}

/** Names the lesson, and lets the person take back what the Bot need not know. */
export function Review({ session, name, sent, onResume, names, onNames, onSend }: ReviewProps) {
  // Edits pass a function to `setSteps` and find the step by id, so they work on the list they are
  // given and not on a position from this render. Ticking replaces one step with a copy, and the
  // trash button filters it out. The checkbox appears only for "type" steps with some detail,
  // since other steps have no typed text to hold back.
  const steps = useWatched(session, "steps");
  return (
    <aside className={classes(styles.side, styles.review)}>
      <h2>教 {name} 这件事</h2>
      <label>
        叫什么
        <Field
          autoFocus
          value={names.title}
          placeholder="比如：导出上周的订单"
          onChange={({ target }) => onNames({ ...names, title: target.value })}
        />
      </label>
      <label>
        什么时候用
        <Field
          value={names.when}
          placeholder="比如：每周一我让你导订单时"
          onChange={({ target }) => onNames({ ...names, when: target.value })}
        />
      </label>
      <ol className={styles.steps}>
        {steps.map((step) => (
          <li key={step.id}>
            <span>{stepText(step)}</span>
            {step.kind === "type" && step.detail && (
              <Hint label="关掉后这段文字不发给它，用的时候它会问你">
                <label className={styles.share}>
                  <input
                    type="checkbox"
                    checked={step.share}
                    onChange={({ target }) =>
                      session.setSteps((all) =>
                        all.map((one) => (one.id === step.id ? { ...one, share: target.checked } : one)),
                      )
                    }
                  />
                  发内容
                </label>
              </Hint>
            )}
            <IconButton
              name="trash"
              label="删掉这一步"
              size={24}
              iconSize={14}
              onClick={() => session.setSteps((all) => all.filter(({ id }) => id !== step.id))}
            />
          </li>
        ))}
      </ol>
      <div className={styles.actions}>
        <Button disabled={sent} onClick={onResume}>
          接着录
        </Button>
        <Button tone="main" disabled={sent || steps.length === 0} onClick={onSend}>
          {sent ? "发过去了" : `发给 ${name}`}
        </Button>
      </div>
    </aside>
  );
}
