import type { Branch } from "../../../app/store/ops.ts";
import { useOps } from "../../../app/store/store.ts";
import { useRemote } from "../../../app/surroundings/remote.ts";
import { useActing } from "../../kit/acting.ts";
import { Button } from "../../kit/Button.tsx";
import { Sheet, SheetFrame } from "../../kit/Sheet.tsx";
import { SkeletonRows } from "../../kit/Skeleton.tsx";
import { plainHeadline } from "./headline.ts";
import sheets from "./Sheets.module.css";
import styles from "./Versions.module.css";

interface VersionsProps {
  bot: string;
  onClose(): void;
}

const timeOf = ({ updatedAt }: Branch): number => Date.parse(updatedAt) || 0;

const timeWords = (branch: Branch): string =>
  timeOf(branch) === 0
    ? ""
    : new Date(timeOf(branch)).toLocaleString("zh-CN", {
        month: "numeric",
        day: "numeric",
        hour: "2-digit",
        minute: "2-digit",
        hour12: false,
      });

/** The versions of a Bot's chat that came of rewriting and answering anew, and the way back to them. */
export function Versions({ bot, onClose }: VersionsProps) {
  const store = useOps();
  const read = async () => (await store.branches(bot)).sort((one, other) => timeOf(other) - timeOf(one));
  const { data: branches, error } = useRemote(`versions ${bot}`, read, { persist: false });
  const { busy, problem, act } = useActing();
  const turnTo = (leaf: string) => act(leaf, () => store.switchBranch(bot, leaf), onClose, "没切过去");

  return (
    <Sheet label="对话的其他版本" onClose={onClose}>
      <SheetFrame width={440} className={sheets.sheet}>
        <h2>对话的其他版本</h2>
        <p className={sheets.note}>
          改写过消息或重新回答过，原来那一段对话会留在这里，可以随时切回去。Bot 会从切回去的那一版接着聊。
        </p>
        <div className={styles.list}>
          {!branches && !error && <SkeletonRows count={3} icon={false} />}
          {branches && branches.length < 2 && <p className={sheets.note}>只有现在这一版。</p>}
          {branches &&
            branches.length > 1 &&
            branches.map((branch) => {
              const { leafEntryId: leaf, active, headline, messageCount } = branch;
              return (
                <button
                  key={leaf}
                  type="button"
                  className={styles.row}
                  aria-current={active || undefined}
                  disabled={active || busy !== ""}
                  onClick={() => void turnTo(leaf)}
                >
                  <span className={styles.words}>
                    <b>{plainHeadline(headline)}</b>
                    <span>{`${messageCount} 条消息 · ${timeWords(branch)}`}</span>
                  </span>
                  <span className={styles.state}>
                    {active ? "正在用" : leaf === busy ? "正在切…" : "切到这一版"}
                  </span>
                </button>
              );
            })}
        </div>
        {(problem || (!branches && error)) && (
          <p className={sheets.note} role="alert">
            {problem || `没读到：${error}`}
          </p>
        )}
        <div className={sheets.buttons}>
          <Button onClick={onClose}>关闭</Button>
        </div>
      </SheetFrame>
    </Sheet>
  );
}
