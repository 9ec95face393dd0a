import { createPortal } from "react-dom";
import { stillOpen } from "../../app/model/approvals.ts";
import { rosterOf } from "../../app/model/bots.ts";
import { useStore } from "../../app/store/store.ts";
import { Icon } from "../kit/Icon.tsx";
import { useHome } from "../kit/layers.ts";
import styles from "./Asked.module.css";

interface AskedProps {
  /** The person sees the selected chat, and the cards in it. */
  inChat: boolean;
  /** They see the list of chats, with the marks of those that stand there. */
  inList: boolean;
  /** The chat of a window that shows no other. */
  only?: string;
  onChat(id: string): void;
}

/**
 * Which Bots wait for a permission where the person sees nothing of it, and the way there; else those that have waited
 * in vain and stand in no list.
 */
export function Asked({ inChat, inList, only, onChat }: AskedProps) {
  const [waiting] = useStore(({ approvals, selection, prefs }, { ownerOf }) => {
    const owners = stillOpen(approvals, Date.now()).map(({ sessionKey }) => ownerOf(sessionKey));
    const isSeen = (id: string) =>
      id === selection ? inChat : only !== undefined || (inList && !prefs.hidden?.includes(id));
    return [...new Set(owners)].filter((id) => id !== undefined && !isSeen(id)) as string[];
  });
  const [late] = useStore(({ missed, selection, prefs }) =>
    only === undefined
      ? Object.keys(missed).filter((id) => id !== selection && prefs.hidden?.includes(id))
      : [],
  );
  const [bots] = useStore(({ bots }) => bots);
  const home = useHome();
  const told = waiting.length > 0 ? waiting : late;
  const [first] = told;
  if (first === undefined) return null;
  const names = told.map((id) => rosterOf(bots).get(id)?.name ?? "Bot");
  return createPortal(
    <div role="alert" data-beyond>
      <button type="button" className={styles.asked} onClick={() => onChat(first)}>
        {names.length > 3 ? `${names.length} 个 Bot` : names.join("、")}{" "}
        {told === waiting ? "正在等你批准" : "没等到你批准"}
        <Icon name="chevron" size={12} />
      </button>
    </div>,
    home,
  );
}
