import { isOwner } from "../../../shared/link.ts";
import { useStore } from "../../app/store/store.ts";
import styles from "./Pages.module.css";

/** Says so as long as the Bots can't reach this Mac, though the chats work. */
export function Unreached() {
  const [lost] = useStore(
    ({ node, link }) =>
      (node === "failed" || node === "connecting") && link.phase === "ready" && isOwner(link),
  );
  return (
    lost && (
      <p className={styles.unreached} role="status">
        Bot 现在用不了这台 Mac，正在重连
      </p>
    )
  );
}
