import type { Approval, Decision } from "../../../shared/records.ts";
import { turnable } from "../../app/model/approvals.ts";
import { Button } from "../kit/Button.tsx";
import { useMember } from "../kit/page.ts";
import styles from "./Approval.module.css";
import type { Timing } from "./Approval.tsx";
import { lastingOf, leftText, turnHint, wholeApp } from "./approvals.ts";
import type { LateLogin } from "./typed-login.ts";

interface ApprovalAnswersProps extends Omit<Timing, "seen"> {
  approval: Approval;
  /** The turn in which it was asked still runs. */
  busy: boolean;
  late: LateLogin;
  /** Nothing is missing to allow it. */
  ready: boolean;
  onDecide(decision: Decision): void;
  onAllow(): void;
}

/** The time that is left, and the answers that can be given. */
export function ApprovalAnswers(props: ApprovalAnswersProps) {
  const { approval, busy, left, settled, late, ready, onDecide, onAllow } = props;
  const { form, candidates } = approval;
  const open = left > 0;
  const whole = wholeApp(approval);
  const lasting = lastingOf(approval, useMember());
  return (
    <footer className={styles.actions}>
      <span className={styles.left} role={late.told && "status"}>
        {late.told ?? leftText(left)}
      </span>
      {lasting && (
        <Button
          size={28}
          tone="bare"
          disabled={lasting.decision === "always" && !open}
          early={!settled}
          title={
            lasting.decision === "always" && approval.plugin
              ? "以后这个工具直接用，不再问；可以在连接应用里改回来"
              : undefined
          }
          onClick={() => onDecide({ decision: lasting.decision })}
        >
          {lasting.label}
        </Button>
      )}
      {!whole && turnable(approval) && approval.sessionKey !== undefined && busy && (
        <Button
          size={28}
          disabled={!open}
          early={!settled}
          title={turnHint(approval)}
          onClick={() => onDecide({ decision: "turn" })}
        >
          这一轮都允许
        </Button>
      )}
      <Button
        size={28}
        tone="main"
        disabled={!ready || !(open || late.save)}
        early={!settled}
        onClick={onAllow}
      >
        {form ? "存进保险库" : candidates ? "填入一次" : whole ? "允许" : "允许一次"}
      </Button>
    </footer>
  );
}
