import type { ReactNode } from "react";
import type { Approval, Decision } from "../../../shared/records.ts";
import { Button } from "../kit/Button.tsx";
import { Frame } from "./parts/Frame.tsx";

export interface ApprovalCardProps {
  approval: Approval;
  onDecide(decision: Decision): void;
}

/** Enough to go on: yes, no, or one of the choices. */
export function ApprovalCard({ approval, onDecide }: ApprovalCardProps): ReactNode {
  const { title, detail, code, candidates, form } = approval;
  const allow = (choice?: string) => onDecide({ decision: "once", ...(choice !== undefined && { choice }) });
  return (
    <Frame label={title}>
      <b>{title}</b>
      {detail && <p>{detail}</p>}
      {code && <pre style={{ margin: 0, whiteSpace: "pre-wrap" }}>{code}</pre>}
      <div style={{ display: "flex", flexWrap: "wrap", gap: 8 }}>
        {candidates?.map(({ id, label }) => (
          <Button key={id} size={28} onClick={() => allow(id)}>
            {label}
          </Button>
        ))}
        {!candidates && !form && (
          <Button tone="main" size={28} onClick={() => allow()}>
            允许一次
          </Button>
        )}
        <Button size={28} onClick={() => onDecide({ decision: "deny" })}>
          拒绝
        </Button>
      </div>
    </Frame>
  );
}
