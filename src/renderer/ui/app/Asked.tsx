import { createPortal } from "react-dom";
import { stillOpen } from "../../app/model/approvals.ts";
import { rosterOf } from "../../app/model/bots.ts";
import { useStore } from "../../app/store/store.ts";
import { Icon } from "../kit/Icon.tsx";
import styles from "./Asked.module.css";

/** Over whatever hides the chats: which Bots wait for a permission, and the way there. */
export function Asked({ onChat }: { onChat(id: string): void }) {
  const [waiting] = useStore(({ approvals }, { ownerOf }) => [
    ...new Set(stillOpen(approvals, Date.now()).flatMap(({ sessionKey }) => ownerOf(sessionKey) ?? [])),
  ]);
  const [bots] = useStore(({ bots }) => bots);
  const [first] = waiting;
  if (first === undefined) return null;
  const names = waiting.map((id) => rosterOf(bots).get(id)?.name ?? "Bot");
  return createPortal(
    <div role="alert" data-beyond>
      <button type="button" className={styles.asked} onClick={() => onChat(first)}>
        {names.length > 3 ? `${names.length} 个 Bot` : names.join("、")} 正在等你批准
        <Icon name="chevron" size={12} />
      </button>
    </div>,
    document.body,
  );
}
