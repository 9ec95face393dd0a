import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import { ApprovalCard } from "../../../src/renderer/ui/cards/lines.tsx";
import { useStore } from "../../store/store.ts";
import styles from "./Chat.module.css";

/** What the chat's Bots ask to be allowed now. */
export function Approvals({ bot: { id, name }, busy }: { bot: Bot; busy: boolean }) {
  const [approvals, store] = useStore((state, { ownerOf }) =>
    state.approvals.filter(({ sessionKey }) => ownerOf(sessionKey) === id),
  );
  return approvals.map((approval) => (
    <div key={approval.id} className={styles.approval}>
      <ApprovalCard
        approval={approval}
        bot={{ name, busy }}
        onDecide={(decision) => store.decide(approval, decision)}
      />
    </div>
  ));
}
