import { classifyFault, type FaultAction, type FaultKind, faultLabels } from "../../app/model/faults.ts";
import type { RunFailure } from "../../app/model/lines.ts";
import { useActing } from "../kit/acting.ts";
import { Button } from "../kit/Button.tsx";
import { useMember } from "../kit/page.ts";
import styles from "./FailureNote.module.css";

interface FailureNoteProps {
  failure: RunFailure;
  /** What can be done about it in this place. */
  offers(action: FaultAction): boolean;
  /** It can be done here, but not now. */
  impossible?(action: FaultAction): boolean;
  onAct(action: FaultAction, kind: FaultKind): Promise<void>;
}

/** Why a reply failed, and what the person can do about it. */
export function FailureNote({ failure, offers, impossible, onAct }: FailureNoteProps) {
  const { busy, problem, act } = useActing();
  const member = useMember();
  const { kind, text, actions, raw } = classifyFault(failure.raw, failure.reason);
  // Where the advice is what a guest can't do.
  const owners = kind !== "blocked" && actions.find((action) => action === "fresh" || action === "model");
  const advice = member && owners ? `${text}${faultLabels[owners]}要主人来做。` : text;
  return (
    <div className={styles.failure} role="status">
      <p title={kind === "other" ? undefined : raw}>{problem || advice}</p>
      <div className={styles.actions}>
        {actions.filter(offers).map((action, index) => (
          <Button
            key={action}
            size={28}
            tone={index === 0 ? "main" : "quiet"}
            disabled={busy !== "" || impossible?.(action)}
            onClick={() => void act(action, () => onAct(action, kind), undefined, "没弄成")}
          >
            {action === busy ? "正在弄…" : faultLabels[action]}
          </Button>
        ))}
      </div>
    </div>
  );
}
