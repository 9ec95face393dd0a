import { Icon } from "../kit/Icon.tsx";
import type { Row } from "./rows.ts";
import styles from "./ToEnd.module.css";

export interface ToEndProps {
  rows: readonly Row[];
  /** The last row that stood there when the reader left the end. */
  since: string;
  /** What is said there, in place of how much has come. */
  told?: string;
  onClick(): void;
}

/** Leads back to the end, and tells how much has come there. */
export function ToEnd({ rows, since, told, onClick }: ToEndProps) {
  const seen = rows.findLastIndex(({ key }) => key === since);
  const news = seen < 0 ? 0 : rows.slice(seen + 1).filter(({ line }) => line.role !== "user").length;
  const words = told ?? (news > 0 ? `${news} 条新消息` : undefined);
  return (
    <button
      type="button"
      className={styles.button}
      data-news={words && true}
      title={told}
      aria-label="回到最新"
      // Whoever writes goes on writing.
      onMouseDown={(event) => event.preventDefault()}
      onClick={onClick}
    >
      <Icon name="down" size={16} />
      {words && <span>{words}</span>}
    </button>
  );
}
