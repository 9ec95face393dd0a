import { useEffect, useState } from "react";
import { messageOf } from "../../../shared/scrub.ts";
import { type Routine, type RoutineRun, whenText } from "../../app/model/routines.ts";
import { useStore } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { begin } from "../entry/begin.ts";
import { Button, IconButton } from "../kit/Button.tsx";
import { Confirm } from "../kit/Confirm.tsx";
import { Copy } from "../kit/Copy.tsx";
import { Sheet, SheetFrame } from "../kit/Sheet.tsx";
import { SkeletonBar, SkeletonRows } from "../kit/Skeleton.tsx";
import { useToday } from "../kit/today.ts";
import { Markdown } from "../message/Markdown.tsx";
import styles from "./RoutineSheet.module.css";

export interface RoutineSheetProps {
  bot: string;
  routine: string;
  onClose(): void;
}

const statusText: Record<string, string> = {
  ok: "跑完了",
  error: "没跑成",
  skipped: "跳过了",
  timeout: "超时了",
};

/** What a routine does, how it went, and what can be done about it. */
export function RoutineSheet({ bot, routine: id, onClose }: RoutineSheetProps) {
  const [{ listed, routine, settled }, store] = useStore(({ routines, settled }) => ({
    listed: routines[bot] !== undefined,
    routine: routines[bot]?.find((one) => one.id === id),
    settled: settled[bot]?.at,
  }));
  const runs = useRemote(`runs:${id}`, () => store.routineRuns(id));
  const { reload } = runs;
  useToday();
  // biome-ignore lint/correctness/useExhaustiveDependencies: a run that ends may have been this routine's
  useEffect(() => {
    void store.loadRoutines(bot);
    void reload();
  }, [store, bot, reload, settled]);
  return (
    <Sheet label="例行任务" onClose={onClose}>
      <SheetFrame width={520} className={styles.sheet}>
        <header>
          <div>
            <h1>{routine?.name ?? "例行任务"}</h1>
            {routine ? (
              <p className={styles.when}>{scheduleOf(routine)}</p>
            ) : listed ? (
              <p className={styles.when}>这个例行任务已经不在了。</p>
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
        {routine && <Actions bot={bot} routine={routine} onClose={onClose} />}
      </SheetFrame>
    </Sheet>
  );
}

function scheduleOf({ enabled, when, next }: Routine): string {
  if (!enabled) return `已停用 · ${when}`;
  return next ? `${when} · 下次 ${whenText(next)}` : when;
}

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

function Actions({ bot, routine, onClose }: { bot: string; routine: Routine; onClose(): void }) {
  const [limited, store] = useStore(({ link }) => link.access === "limited");
  const [busy, setBusy] = useState<"run" | "remove">();
  const [begun, setBegun] = useState(false);
  const [asking, setAsking] = useState(false);
  const [problem, setProblem] = useState("");
  if (limited) return null;

  const act = async (name: "run" | "remove", work: Promise<void>, failed: string) => {
    setBusy(name);
    setProblem("");
    const done = await work.then(
      () => true,
      (error) => {
        setProblem(`${failed}：${messageOf(error)}`);
        return false;
      },
    );
    setBusy(undefined);
    setAsking(false);
    return done;
  };
  const run = async () => setBegun(await act("run", store.runRoutine(bot, routine.id), "没跑起来"));
  const remove = async () => {
    if (await act("remove", store.removeRoutine(bot, routine.id), "没删掉")) onClose();
  };
  const change = () => {
    begin(store, bot, `改一下例行任务「${routine.name}」：`);
    onClose();
  };
  return (
    <footer>
      {problem && (
        <p className={styles.wrong} role="alert">
          {problem}
        </p>
      )}
      <Button size={28} disabled={busy !== undefined || begun} onClick={() => void run()}>
        {busy === "run" ? "正在开始…" : begun ? "已经开始跑了" : "现在跑一次"}
      </Button>
      <Button size={28} onClick={change}>
        让它改
      </Button>
      <Copy size={28} tone="bare" text={routine.id}>
        拷贝 ID
      </Copy>
      <span className={styles.gap} />
      <Button size={28} tone="danger" disabled={busy !== undefined} onClick={() => setAsking(true)}>
        删除
      </Button>
      {asking && (
        <Confirm
          title={`删除「${routine.name}」？`}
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
