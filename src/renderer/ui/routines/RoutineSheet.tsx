/*
 * Shows one routine of a Bot in a sheet, with its schedule, failures, prompt and last runs, and a
 * footer to run, change or delete it. The routine is picked by its id from the Bot's list, while
 * the runs are read on their own, so one can fail or still load without the other. Both reads are
 * given the time at which the Bot last settled. The footer appears only once the routine is found,
 * and gets the list's `reload` to call after a change.
 */
import { useState } from "react";
import { type Routine, type RoutineRun, whenText } from "../../app/model/routines.ts";
import { removeRoutine, routineRuns, runRoutine, useRoutines } from "../../app/routines.ts";
import { useOps, useStore } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { begin } from "../entry/begin.ts";
import { useActing } from "../kit/acting.ts";
import { Button, IconButton } from "../kit/Button.tsx";
import { Confirm } from "../kit/Confirm.tsx";
import { Copy } from "../kit/Copy.tsx";
import { useMember } from "../kit/page.ts";
import { Sheet, SheetFrame } from "../kit/Sheet.tsx";
import { SkeletonBar, SkeletonRows } from "../kit/Skeleton.tsx";
import { useToday } from "../kit/today.ts";
import { Markdown } from "../message/Markdown.tsx";
import styles from "./RoutineSheet.module.css";

/**
 * `routine` is only an id here; the sheet looks up the record itself, so it can also be opened
 * before the list is read.
 */
interface RoutineSheetProps {
  bot: string;
  routine: string;
  onClose(): void;
}

/**
 * Words for the statuses known here. `Run` asks `Object.hasOwn` first and shows an unknown status
 * as it came; a plain lookup would find inherited members for a word such as "constructor".
 */
const statusText: Record<string, string> = {
  ok: "跑完了",
  error: "没跑成",
  skipped: "跳过了",
  timeout: "超时了",
};

/** What a routine does, how it went, and what can be done about it. */
export function RoutineSheet({ bot, routine: id, onClose }: RoutineSheetProps) {
  // A run that ends may have been this routine's.
  const [settled, store] = useStore((state) => state.settled[bot]?.at);
  const { routines, error, reload } = useRoutines(store.host, bot, settled);
  const runs = useRemote(`runs:${id}`, () => routineRuns(store, id), { anew: settled });
  // Undefined while there is no list and also when the list lacks the id. The header tells these
  // apart: a list without the id means the routine is gone, no list means an error or, until then,
  // a bar.
  const routine = routines?.find((one) => one.id === id);
  useToday();
  return (
    <Sheet label="例行任务" onClose={onClose}>
      <SheetFrame width={520} className={styles.sheet}>
        <header>
          <div>
            <h1>{routine?.name ?? "例行任务"}</h1>
            {routine ? (
              <p>{scheduleOf(routine)}</p>
            ) : routines ? (
              <p>这个例行任务已经不在了。</p>
            ) : error ? (
              <p>没读到这个例行任务：{error}</p>
            ) : (
              <SkeletonBar width="40%" />
            )}
          </div>
          <IconButton name="close" label="关闭" onClick={onClose} />
        </header>
        <div className={styles.body}>
          {routine && routine.failures > 0 && (
            <p className={styles.wrong}>
              连续 {routine.failures} 次没跑成{routine.lastError ? `：${routine.lastError}` : "。"}
            </p>
          )}
          {routine?.prompt && (
            <>
              <h2>它每次照着做的事</h2>
              <p className={styles.prompt}>{routine.prompt}</p>
            </>
          )}
          <h2>最近几次</h2>
          {!runs.data && !runs.error && <SkeletonRows count={2} icon={false} />}
          {!runs.data && runs.error && <p className={styles.wrong}>没读到最近几次：{runs.error}</p>}
          {runs.data?.length === 0 && <p className={styles.none}>还没跑过。</p>}
          {runs.data?.map((run) => (
            <Run key={run.at} run={run} />
          ))}
        </div>
        {routine && <Actions bot={bot} routine={routine} onChanged={reload} onClose={onClose} />}
      </SheetFrame>
    </Sheet>
  );
}

/**
 * A disabled routine shows no next time, even if `next` is set. An enabled one with `when` "每天
 * 9:00" gives "每天 9:00 · 下次 …", and just "每天 9:00" without `next`.
 */
function scheduleOf({ enabled, when, next }: Routine): string {
  if (!enabled) return `已停用 · ${when}`;
  return next ? `${when} · 下次 ${whenText(next)}` : when;
}

/**
 * `seconds` is held against undefined, so a run of 0 seconds still shows "0 秒". An error and a
 * summary can stand together.
 */
const Run = ({ run: { at, status, seconds, error, summary } }: { run: RoutineRun }) => (
  <div className={styles.run}>
    <p className={styles.at}>
      <i data-status={status} />
      {whenText(at)}
      <span className={styles.how}>
        {Object.hasOwn(statusText, status) ? statusText[status] : status}
        {seconds !== undefined && ` · ${seconds} 秒`}
      </span>
    </p>
    {error && <p className={styles.wrong}>{error}</p>}
    {summary && (
      <details>
        <summary>看这次的结果</summary>
        <Markdown text={summary} />
      </details>
    )}
  </div>
);

/** How long a run that was asked for takes to show in the listing. */
const runShowsMs = 1500;

interface ActionsProps {
  bot: string;
  routine: Routine;
  onChanged(): Promise<unknown>;
  onClose(): void;
}

/**
 * `busy` is the name of the action under way, "run" or "remove", and "" when there is none. Either
 * one disables both buttons, while `change` can still be pressed.
 */
function Actions({ bot, routine, onChanged, onClose }: ActionsProps) {
  const store = useOps();
  const { busy, problem, act } = useActing();
  const [begun, setBegun] = useState(false);
  const [asking, setAsking] = useState(false);
  // Stands below the other hooks because React needs the same hooks in the same order on each
  // render; a return further up would skip some of them.
  if (useMember()) return null;

  const { id, name } = routine;
  const run = () =>
    act(
      "run",
      () => runRoutine(store, id),
      () => {
        // Nothing here sets it back, so the button stays disabled until the sheet is opened anew,
        // and one press can't become two runs.
        setBegun(true);
        // Read after a delay, since a listing fetched at once may not have the run yet.
        store.clock.after(runShowsMs, () => void onChanged());
      },
      "没跑起来",
    );
  const remove = async () => {
    // Closes first: with the list read anew and the id missing from it, an open sheet would say
    // that the routine is gone.
    const gone = () => {
      onClose();
      void onChanged();
    };
    // `gone` is handed over as what follows success. The question is closed after the wait, and
    // the words of a failure stand in the footer, not in the question.
    await act("remove", () => removeRoutine(store, id), gone, "没删掉");
    setAsking(false);
  };
  // Edits nothing itself: it passes the start of a message to `begin` for the Bot and closes. For
  // a routine named "晨报" that is "改一下例行任务「晨报」：".
  const change = () => {
    begin(store, bot, `改一下例行任务「${name}」：`);
    onClose();
  };
  return (
    <footer>
      {problem && (
        <p className={styles.wrong} role="alert">
          {problem}
        </p>
      )}
      <Button size={28} disabled={busy !== "" || begun} onClick={() => void run()}>
        {busy === "run" ? "正在开始…" : begun ? "已经开始跑了" : "现在跑一次"}
      </Button>
      <Button size={28} onClick={change}>
        让它改
      </Button>
      <Copy size={28} tone="bare" text={id}>
        拷贝 ID
      </Copy>
      <span className={styles.gap} />
      <Button size={28} tone="danger" disabled={busy !== ""} onClick={() => setAsking(true)}>
        删除
      </Button>
      {asking && (
        <Confirm
          title={`删除「${name}」？`}
          action="删除"
          danger
          busy={busy === "remove"}
          onConfirm={() => void remove()}
          onCancel={() => setAsking(false)}
        >
          删掉后它不会再跑，已经发出来的结果还留在对话里。删了就撤不回。
        </Confirm>
      )}
    </footer>
  );
}
