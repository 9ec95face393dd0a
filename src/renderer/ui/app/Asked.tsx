import { createPortal } from "react-dom";
import { stillOpen } from "../../app/model/approvals.ts";
import { rosterOf } from "../../app/model/bots.ts";
import { useStore } from "../../app/store/store.ts";
import { Icon } from "../kit/Icon.tsx";
import styles from "./Asked.module.css";

interface AskedProps {
  /** The person sees the selected chat, and the cards in it. */
  inChat: boolean;
  onChat(id: string): void;
}

/** Where the list of chats can't be seen: which Bots wait for a permission, and the way there. */
export function Asked({ inChat, onChat }: AskedProps) {
  const [waiting] = useStore(({ approvals, selection }, { ownerOf }) => {
    const owners = stillOpen(approvals, Date.now()).map(({ sessionKey }) => ownerOf(sessionKey));
    return [...new Set(owners)].filter((id) => id !== undefined && !(inChat && id === selection)) as string[];
  });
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
