import { useEffect, useState } from "react";
import type { Approval } from "../../../shared/records.ts";
import { turnable } from "../../app/model/approvals.ts";
import { rosterOf } from "../../app/model/bots.ts";
import { classifyFault, type FaultAction, faultLabels } from "../../app/model/faults.ts";
import { keyOf } from "../../app/model/session-keys.ts";
import { route } from "../../app/route.ts";
import { useStore } from "../../app/store/store.ts";
import { ApprovalCard } from "../cards/lines.tsx";
import { useRowSettled } from "../cards/settled.ts";
import { Button } from "../kit/Button.tsx";
import { useView } from "./view.ts";
import styles from "./Waiting.module.css";

/** The cards that wait for the person in this chat. */
export function useApprovals(chat: string): readonly Approval[] {
  const [approvals] = useStore((state, store) =>
    state.approvals.filter(({ sessionKey }) => store.ownerOf(sessionKey) === chat),
  );
  return approvals;
}

/** Approvals that a list has shown already. */
const shown = new Set<string>();

/** What the chat needs from the person, below all that was said. */
export function Waiting({ approvals }: { approvals: readonly Approval[] }) {
  const view = useView();
  const { chat, store } = view;
  const [fault] = useStore(({ faults }) => faults[chat]);
  const [{ name, busy }] = useStore(({ bots, live }) => ({
    name: rosterOf(bots).get(chat)?.name ?? "Bot",
    busy: live[keyOf(chat)] !== undefined,
  }));
  useEffect(() => {
    if (approvals.every(({ id }) => shown.has(id))) return;
    for (const { id } of approvals) shown.add(id);
    view.list?.follow();
  }, [approvals, view]);

  const quick = approvals.filter(turnable).length;
  return (
    <>
      {quick > 1 && <Batch approvals={approvals} quick={quick} />}
      {approvals.map((approval) => (
        <div key={approval.id} className={styles.card}>
          <ApprovalCard
            approval={approval}
            bot={{ name, busy }}
            onDecide={(decision) => store.decide(approval, decision)}
          />
        </div>
      ))}
      <Failure />
      {fault && (
        <p className={styles.fault} role="status">
          {fault}
        </p>
      )}
    </>
  );
}

/** Allows all that are seen here at once. */
function Batch({ approvals, quick }: { approvals: readonly Approval[]; quick: number }) {
  const { store } = useView();
  const settled = useRowSettled();
  return (
    <div className={styles.batch}>
      {approvals.length} 项操作等你批准
      <Button tone="main" size={28} early={!settled} onClick={() => store.decideAll([...approvals])}>
        全部允许一次（{quick} 项）
      </Button>
    </div>
  );
}

/** Why the last run ended without a reply, and what can be done about it. */
function Failure() {
  const view = useView();
  const { chat, room, solo } = view;
  const [{ failure, asked, own }, store] = useStore(({ failures, live, lines, link }) => {
    const failure = room || live[keyOf(chat)] ? undefined : failures[chat];
    return {
      failure,
      own: link.access !== "limited",
      asked: failure && lines[chat]?.findLast((line) => line.role === "user" && !line.send)?.id,
    };
  });
  const [underway, setUnderway] = useState<FaultAction>();
  if (!failure) return null;
  const { kind, text, actions, raw } = classifyFault(failure.raw, failure.reason);

  async function act(action: FaultAction): Promise<void> {
    switch (action) {
      case "retry":
      case "rewrite":
        if (asked === undefined) throw new Error("找不到刚才那条消息");
        return action === "retry" ? store.regenerate(chat, asked) : store.rewrite(chat, asked);
      case "fresh":
        view.set({ over: { kind: "fresh", carry: kind !== "too_long" && kind !== "broken" } });
        return;
      case "model":
        await store.host.call("sessions.patch", { key: keyOf(chat), model: null }).catch(() => {});
        route("halvexbot://settings?id=general");
        return;
      case "usage":
        route("halvexbot://settings?id=usage");
    }
  }
  const run = async (action: FaultAction) => {
    setUnderway(action);
    await view.attempt(act(action), "没弄成");
    setUnderway(undefined);
  };
  const impossible = (action: FaultAction) =>
    asked === undefined && (action === "retry" || action === "rewrite");
  // Only the main window has settings to show, and a member may change nothing about the Bot.
  const offered = actions.filter((action) =>
    action === "usage" ? !solo : own || (action !== "model" && action !== "fresh"),
  );
  return (
    <div className={styles.failure} role="status">
      <p title={kind === "other" ? undefined : raw}>{text}</p>
      <div className={styles.actions}>
        {offered.map((action, index) => (
          <Button
            key={action}
            size={28}
            tone={index === 0 ? "main" : "quiet"}
            disabled={underway !== undefined || impossible(action)}
            onClick={() => run(action)}
          >
            {action === underway ? "正在弄…" : faultLabels[action]}
          </Button>
        ))}
      </div>
    </div>
  );
}
