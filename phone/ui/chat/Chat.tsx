import { useMemo, useState } from "react";
import type { ChatLine } from "../../../src/renderer/app/model/lines.ts";
import { fallbackStarters } from "../../../src/renderer/app/model/profile.ts";
import { keyOf } from "../../../src/renderer/app/model/session-keys.ts";
import { unread } from "../../../src/renderer/app/model/status.ts";
import { mineOf, reactionKey } from "../../../src/renderer/app/surroundings/reactions.ts";
import { ApprovalCard } from "../../../src/renderer/ui/cards/lines.tsx";
import { IconButton } from "../../../src/renderer/ui/kit/Button.tsx";
import { Icon } from "../../../src/renderer/ui/kit/Icon.tsx";
import type { MenuRow, Point } from "../../../src/renderer/ui/kit/Menu.tsx";
import { LiveRegion } from "../../../src/renderer/ui/message/LiveRegion.tsx";
import { VirtualRows } from "../../../src/renderer/ui/message/list/VirtualRows.tsx";
import { toneStyle } from "../../../src/renderer/ui/message/tone.ts";
import type { ChromeHost } from "../../native.ts";
import { useOps, useStore } from "../../store/store.ts";
import { useChrome } from "../app/chrome.ts";
import type { OnPanel } from "../app/panel.ts";
import { Composer } from "../composer/Composer.tsx";
import { DeleteEntry, RenameEntry } from "../kit/entry.tsx";
import { Face } from "../kit/Face.tsx";
import { MessageMenu } from "../kit/MessageMenu.tsx";
import { Banner } from "./Banner.tsx";
import styles from "./Chat.module.css";
import { useReading } from "./chat-reading.ts";
import { Find } from "./Find.tsx";
import { Line } from "./Line.tsx";
import { Running } from "./Running.tsx";
import { createRows } from "./rows.ts";
import { ChatActs, Found, Resting } from "./view.ts";

export interface ChatProps {
  onPanel: OnPanel;
  /** Back to the list, where that is out of sight. */
  onBack?(): void;
}

const noLines: readonly ChatLine[] = [];

/** The open chat. */
export function Chat({ onPanel, onBack }: ChatProps) {
  const [{ bot, listed }] = useStore(({ bots, selection, listed }) => ({
    bot: bots.find(({ id }) => id === selection),
    listed,
  }));
  if (bot) return <Open key={bot.id} chat={bot.id} onPanel={onPanel} onBack={onBack} />;
  return (
    <main className={styles.chat}>
      <Banner />
      {listed && <p className={styles.empty}>还没有 Bot，点左下角新建一个</p>}
    </main>
  );
}

type Over =
  { kind: "rename" | "delete" } | { kind: "more"; at: Point } | { kind: "line"; at: Point; line: ChatLine };

function Open({ chat, onPanel, onBack }: ChatProps & { chat: string }) {
  const [now, store] = useStore((state, { ownerOf, hasBegun }) => {
    const bot = state.bots.find(({ id }) => id === chat)!;
    return {
      bot,
      lines: state.lines[chat] ?? noLines,
      busy: state.live[keyOf(chat)] !== undefined,
      fault: state.faults[chat] || (state.live[keyOf(chat)] ? "" : state.failures[chat]),
      fresh: state.loaded[chat] === true && !hasBegun(chat),
      starters: state.profiles[chat]?.starters,
      folded: state.prefs.compact,
      member: state.link.access === "limited",
      primary: state.defaultId === chat,
      approvals: state.approvals,
      trails: state.trails,
      owns: ownerOf,
    };
  });
  const { bot, lines, busy } = now;
  const { host } = store;
  const native = (host as ChromeHost).chrome !== undefined;
  const [finding, setFinding] = useState(false);
  const [hit, setHit] = useState<string>();
  const [over, setOver] = useState<Over>();
  const [toast, setToast] = useState("");

  const trails = useMemo(
    () => now.trails.filter(({ sessionKey }) => now.owns(sessionKey) === chat),
    [now.trails, now.owns, chat],
  );
  const [rowsOf] = useState(createRows);
  const rows = useMemo(() => rowsOf(lines, trails), [rowsOf, lines, trails]);
  const reading = useReading(rows, () => store.loadEarlier(chat));
  const approvals = now.approvals.filter(({ sessionKey }) => now.owns(sessionKey) === chat);

  const show = (line?: string) => {
    setHit(line);
    if (line !== undefined) reading.show(line);
  };

  const acts = useMemo(
    () => ({
      chat,
      room: bot.room === true,
      send: (text: string) => store.send(chat, text),
      openBot: (id: string) => store.select(id),
      openMenu: (at: Point, line: ChatLine) => setOver({ kind: "line", at, line }),
    }),
    [chat, bot.room, store],
  );

  const profile = (page?: "files") => onPanel({ kind: "profile", id: chat, ...(page && { page }) });
  const deeds: Record<string, MenuRow & { wanted: boolean }> = {
    info: { icon: "info", label: bot.room ? "群资料" : "查看资料", run: () => profile(), wanted: true },
    rename: { icon: "rename", label: "重命名", run: () => setOver({ kind: "rename" }), wanted: !now.member },
    find: { icon: "search", label: "在聊天中查找", run: () => setFinding(true), wanted: true },
    files: { icon: "folder", label: "资料库", run: () => profile("files"), wanted: !bot.room },
    delete: {
      icon: "trash",
      label: bot.room ? "删除群聊" : "删除",
      danger: true,
      run: () => setOver({ kind: "delete" }),
      wanted: !now.member && !now.primary,
    },
  };
  useChrome((id) => {
    const deed = id.startsWith("more:") ? deeds[id.slice(5)] : undefined;
    if (deed?.wanted) deed.run?.();
  });
  const wanted = (...names: string[]) => names.map((name) => deeds[name]!).filter((deed) => deed.wanted);
  const close = () => setOver(undefined);

  const starters = now.starters?.length ? now.starters : fallbackStarters;
  return (
    <main className={styles.chat} style={toneStyle(bot.look)}>
      <header className={styles.head}>
        {now.folded && !onBack && (
          <IconButton
            name="sidebar"
            label="展开侧栏"
            size={44}
            onClick={() => store.setPrefs({ compact: false })}
          />
        )}
        {onBack && !native && <Back chat={chat} onBack={onBack} />}
        <button type="button" className={styles.who} title="查看详情" onClick={() => profile()}>
          <Face bot={bot} size={24} busy={busy} />
          <span className={styles.name}>{bot.name}</span>
          <Icon name="chevron" size={13} />
        </button>
        <span className={styles.space} />
        {!native && (
          <IconButton
            name="more"
            label="更多"
            size={44}
            iconSize={20}
            onClick={({ currentTarget }) => {
              const { right, bottom } = currentTarget.getBoundingClientRect();
              setOver({ kind: "more", at: { x: right - 120, y: bottom } });
            }}
          />
        )}
      </header>
      {finding && (
        <Find
          lines={lines}
          onHit={show}
          onClose={() => {
            setFinding(false);
            setHit(undefined);
          }}
        />
      )}
      <Banner />
      <div className={styles.list} ref={reading.scroller}>
        <div className={styles.lines} role="log" aria-label={`和 ${bot.name} 的聊天`} aria-live="off">
          <ChatActs value={acts}>
            <Resting value={!busy}>
              <Found value={hit}>
                <div ref={reading.book}>
                  <VirtualRows chapters={reading.chapters} sight={reading.sight} Line={Line} />
                </div>
              </Found>
            </Resting>
            <Running chat={chat} />
          </ChatActs>
          {approvals.map((approval) => (
            <div key={approval.id} className={styles.approval}>
              <ApprovalCard
                approval={approval}
                bot={{ name: bot.name, busy }}
                onDecide={(decision) => store.decide(approval, decision)}
              />
            </div>
          ))}
          {now.fault && <p className={styles.fault}>没做完：{now.fault}</p>}
        </div>
      </div>
      <LiveRegion rows={rows} />
      <div className={styles.end}>
        {reading.away && (
          <button type="button" className={styles.down} aria-label="回到最新" onClick={reading.toEnd}>
            <Icon name="down" size={18} />
          </button>
        )}
        {toast && (
          <div role="status" className={styles.toast}>
            <button type="button" onClick={() => setToast("")}>
              {toast}
            </button>
          </div>
        )}
        {now.fresh && !busy && (
          <div className={styles.starters}>
            {starters.map((text) => (
              <button key={text} type="button" onClick={() => void acts.send(text)}>
                {text}
              </button>
            ))}
          </div>
        )}
        <Composer bot={bot} busy={busy} />
      </div>

      {over?.kind === "more" && (
        <MessageMenu
          at={over.at}
          onClose={close}
          groups={[wanted("info", "rename", "find", "files"), wanted("delete")]}
        />
      )}
      {over?.kind === "line" && <LineMenu chat={chat} at={over.at} line={over.line} onClose={close} />}
      {over?.kind === "rename" && <RenameEntry bot={bot} onClose={close} onProblem={setToast} />}
      {over?.kind === "delete" && <DeleteEntry bot={bot} onClose={close} onProblem={setToast} />}
    </main>
  );
}

/** Leads back to the list, and tells how much is new there. */
function Back({ chat, onBack }: { chat: string; onBack(): void }) {
  const [news] = useStore(({ bots, lines, seen }) =>
    bots.reduce((sum, { id }) => (id === chat ? sum : sum + unread(lines[id], seen[id])), 0),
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

function LineMenu({ chat, at, line, onClose }: { chat: string; at: Point; line: ChatLine; onClose(): void }) {
  const store = useOps();
  if (line.role !== "user" && line.role !== "bot") return null;
  const { id, text } = line;
  const copy = (what: string) => () => void navigator.clipboard.writeText(what).catch(() => {});
  const mine = line.role === "bot" ? mineOf(reactionKey(chat, id), line.reaction) : undefined;
  const react = (emoji: string) => void store.react(chat, line, emoji === mine ? undefined : emoji);
  return (
    <MessageMenu
      at={at}
      onClose={onClose}
      marked={mine}
      {...(line.role === "bot" && { onReact: react })}
      groups={[
        [
          { icon: "reply", label: "回复", run: () => store.reply(chat, { id, text }) },
          ...(line.role === "bot"
            ? [{ icon: "unread", label: "标为未读", run: () => store.markUnread(chat) } as const]
            : []),
        ],
        [
          { icon: "copy", label: "复制", run: copy(text) },
          { icon: "id", label: "复制消息 ID", run: copy(id) },
        ],
      ]}
    />
  );
}
