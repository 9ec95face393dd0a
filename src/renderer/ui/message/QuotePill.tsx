import { Glyph } from "../kit/Icon.tsx";
import styles from "./QuotePill.module.css";

interface QuotePillProps {
  text: string;
  /** Leads to the message that was quoted. */
  onOpen?(): void;
}

/** What a message answers, in one line. */
export function QuotePill({ text, onOpen }: QuotePillProps) {
  const words = (
    <>
      <Glyph name="reply" size={12} />
      <span>{text}</span>
    </>
  );
  if (!onOpen) return <span className={styles.pill}>{words}</span>;
  return (
    <button type="button" className={styles.pill} title="跳到原消息" onClick={onOpen}>
      {words}
    </button>
  );
}
