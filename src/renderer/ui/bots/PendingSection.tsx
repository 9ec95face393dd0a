import { oneLine } from "../../../shared/visible.ts";
import { blocker, type PendingChange, readPending } from "../../app/pending-changes.ts";
import { useOps } from "../../app/store/store.ts";
import { useRemote } from "../../app/surroundings/remote.ts";
import { useRowSettled, useSettled } from "../cards/settled.ts";
import { Button } from "../kit/Button.tsx";
import { Icon } from "../kit/Icon.tsx";
import { useMember } from "../kit/page.ts";
import styles from "./Panel.module.css";
import { PendingSheet } from "./PendingSheet.tsx";
import { Problem, Section } from "./Section.tsx";
import { useDeciding } from "./useDeciding.ts";

const titleOf = (item: PendingChange): string =>
  oneLine(
    item.kind === "rule"
      ? `改 ${item.file}：${item.title}`
      : `${item.replaces ? "改技能" : "新技能"}「${item.name}」`,
  );

const noteOf = (item: PendingChange): string =>
  item.kind === "rule" ? item.reason || "它想改自己的规则" : item.summary || "它自己总结的做法";

const blocked = (item: PendingChange): string | undefined =>
  item.kind === "rule" ? blocker(item) : undefined;

interface PendingSectionProps {
  bot: string;
  /** Changes when the Bot may have asked for more. */
  anew: unknown;
}

/** What the Bot wants to change about itself, until the person has decided. */
export function PendingSection({ bot, anew }: PendingSectionProps) {
  const member = useMember();
  const { host } = useOps();
  const { data, reload } = useRemote(`pending:${bot}`, () => readPending(host, bot), { anew });
  const { busy, problem, showing, show, settle, close } = useDeciding(bot, reload);
  // The newest stands first, and pushes the others down.
  const still = useRowSettled(data?.map((item) => [item.id, titleOf(item), noteOf(item)].join()).join("\n"));
  const seen = useSettled(showing);
  const early = !still || !seen;
  if (!data || data.length === 0) return null;

  const accept = (item: PendingChange) =>
    !member && (
      <Button
        size={28}
        tone="main"
        aria-description={titleOf(item)}
        disabled={busy || blocked(item) !== undefined}
        early={early}
        onClick={() => void settle(item, true)}
      >
        {item.kind === "skill" ? "收下" : "同意"}
      </Button>
    );
  const decline = (item: PendingChange) =>
    !member && (
      <Button
        size={28}
        aria-description={titleOf(item)}
        disabled={busy}
        early={early}
        onClick={() => void settle(item, false)}
      >
        不要
      </Button>
    );

  return (
    <Section title={`待确认 · ${data.length}`}>
      {data.map((item) => (
        <div key={item.id} className={styles.row} data-ask>
          <Icon name={item.kind === "skill" ? "note" : "shield"} size={15} />
          <span className={styles.words}>
            <button type="button" className={styles.title} onClick={() => void show(item)}>
              {titleOf(item)}
            </button>
            <span className={styles.two}>{noteOf(item)}</span>
            {blocked(item) && (
              <span className={styles.two} data-wrong>
                {blocked(item)}
              </span>
            )}
          </span>
          {!member && (
            <span className={styles.answers}>
              {accept(item)}
              {decline(item)}
            </span>
          )}
        </div>
      ))}
      {!showing && <Problem text={problem} />}
      {showing && (
        <PendingSheet shown={showing} why={noteOf(showing.item)} problem={problem} onClose={close}>
          {decline(showing.item)}
          {accept(showing.item)}
        </PendingSheet>
      )}
    </Section>
  );
}
