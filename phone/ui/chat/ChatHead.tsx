import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import { unread } from "../../../src/renderer/app/model/status.ts";
import { IconButton } from "../../../src/renderer/ui/kit/Button.tsx";
import { Icon } from "../../../src/renderer/ui/kit/Icon.tsx";
import type { Point } from "../../../src/renderer/ui/kit/Menu.tsx";
import type { ChromeHost } from "../../native.ts";
import { useStore } from "../../store/store.ts";
import { Face } from "../kit/Face.tsx";
import { MoreButton } from "../kit/MoreButton.tsx";
import styles from "./Chat.module.css";

interface ChatHeadProps {
  bot: Bot;
  busy: boolean;
  /** Back to the list, where that is out of sight. */
  onBack?(): void;
  onProfile(): void;
  onMore(at: Point): void;
}

/** Whose chat this is, and the ways out of it. */
export function ChatHead({ bot, busy, onBack, onProfile, onMore }: ChatHeadProps) {
  const [folded, store] = useStore(({ prefs }) => prefs.compact);
  const native = (store.host as ChromeHost).chrome !== undefined;
  return (
    <header className={styles.head}>
      {folded && !onBack && (
        <IconButton
          name="sidebar"
          label="展开侧栏"
          size={44}
          onClick={() => store.setPrefs({ compact: false })}
        />
      )}
      {onBack && !native && <Back chat={bot.id} onBack={onBack} />}
      <button type="button" className={styles.who} title="查看详情" onClick={onProfile}>
        <Face bot={bot} size={24} busy={busy} />
        <span className={styles.name}>{bot.name}</span>
        <Icon name="chevron" size={13} />
      </button>
      <span className={styles.space} />
      {!native && <MoreButton reach={120} onOpen={onMore} />}
    </header>
  );
}

/** Leads back to the list, and tells how much is new there. */
function Back({ chat, onBack }: { chat: string; onBack(): void }) {
  const [news] = useStore(({ bots, lines, seen, prefs }) =>
    bots
      .filter(({ id }) => id !== chat && !prefs.hidden?.includes(id))
      .reduce((sum, { id }) => sum + unread(lines[id], seen[id]), 0),
  );
  return (
    <button
      type="button"
      className={styles.back}
      aria-label={news > 0 ? `返回，其他聊天有 ${news} 条新消息` : "返回"}
      onClick={onBack}
    >
      <Icon name="back" size={22} />
      {news > 0 && <b>{news > 99 ? "99+" : news}</b>}
    </button>
  );
}
