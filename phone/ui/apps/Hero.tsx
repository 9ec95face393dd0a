/*
 * Draws the head of an app's page, with a status line below the summary only when there is a
 * connection.
 */
import { type ConnectorAccount, connected, reasonText } from "../../../src/renderer/app/connectors.ts";
import { AppTile } from "../../../src/renderer/ui/kit/AppTile.tsx";
import styles from "./Apps.module.css";

interface HeroProps {
  id: string;
  name: string;
  summary: string;
  link?: ConnectorAccount;
}

/** Which app it is, and how its connection is doing. */
export function Hero({ id, name, summary, link }: HeroProps) {
  // A link that is not connected still gets its line, with the reason or, failing that, a general
  // word.
  const on = link !== undefined && connected(link);
  return (
    <header className={styles.hero}>
      <AppTile id={id} name={name} size={56} />
      <h1>{name}</h1>
      <p>{summary}</p>
      {link && (
        <p data-on={on || undefined}>
          {on ? `✓ 已连接${link.account && ` · ${link.account}`}` : reasonText(link.reason) || "要处理"}
        </p>
      )}
    </header>
  );
}
