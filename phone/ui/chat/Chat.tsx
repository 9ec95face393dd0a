import { useEffect, useMemo, useState } from "react";
import { saidNow } from "../../../src/renderer/app/model/answers.ts";
import { type ChatLine, speakerOf } from "../../../src/renderer/app/model/lines.ts";
import { keyOf } from "../../../src/renderer/app/model/session-keys.ts";
import { Icon } from "../../../src/renderer/ui/kit/Icon.tsx";
import type { Point } from "../../../src/renderer/ui/kit/Menu.tsx";
import { opened } from "../../../src/renderer/ui/kit/opened.tsx";
import { LiveRegion } from "../../../src/renderer/ui/message/LiveRegion.tsx";
import { VirtualRows } from "../../../src/renderer/ui/message/list/VirtualRows.tsx";
import { toneStyle } from "../../../src/renderer/ui/message/tone.ts";
import type { MediaItem } from "../../../src/renderer/ui/message/visuals.ts";
import { useStore } from "../../store/store.ts";
import type { OnPanel, Sought } from "../app/panel.ts";
import { Composer } from "../composer/Composer.tsx";
import { DeleteEntry, RenameEntry } from "../kit/entry.tsx";
import { MessageMenu } from "../kit/MessageMenu.tsx";
import { Approvals } from "./Approvals.tsx";
import { Banner } from "./Banner.tsx";
import styles from "./Chat.module.css";
import { ChatHead } from "./ChatHead.tsx";
import { useChatMenu } from "./chat-menu.ts";
import { useReading } from "./chat-reading.ts";
import { Find } from "./Find.tsx";
import { Line } from "./Line.tsx";
import { LineMenu } from "./LineMenu.tsx";
import { Running } from "./Running.tsx";
import { createRows } from "./rows.ts";
import { Starters } from "./Starters.tsx";
import { ChatActs, Found, Resting } from "./view.ts";

const MediaViewer = opened(
  async () => (await import("../../../src/renderer/ui/viewer/MediaViewer.tsx")).MediaViewer,
);

export interface ChatProps {
  /** What led the person here from the search. */
  sought?: Sought;
  onPanel: OnPanel;
  /** Back to the list, where that is out of sight. */
  onBack?(): void;
}

const noLines: readonly ChatLine[] = [];

/** Names what a text answers. A card is answered once, but what the person writes about an offer is theirs. */
const answeredBy = (text: string, { id }: ChatLine): string =>
  text.startsWith("关于「") ? `${id} ${text}` : id;

/** The open chat. */
export function Chat({ onPanel, onBack, sought }: ChatProps) {
  const [{ bot, listed }] = useStore(({ bots, selection, listed }) => ({
    bot: bots.find(({ id }) => id === selection),
    listed,
  }));
  if (bot) return <Open key={bot.id} chat={bot.id} sought={sought} onPanel={onPanel} onBack={onBack} />;
  return (
    <main className={styles.chat}>
      <Banner />
      {listed && <p className={styles.empty}>还没有 Bot，点左下角新建一个</p>}
    </main>
  );
}

type Over =
  | { kind: "rename" | "delete" }
  | { kind: "more"; at: Point }
  | { kind: "line"; at: Point; line: ChatLine }
  | { kind: "pictures"; items: readonly MediaItem[]; start: number };

function Open({ chat, sought, onPanel, onBack }: ChatProps & { chat: string }) {
  const [now, store] = useStore((state, { hasBegun }) => {
    const bot = state.bots.find(({ id }) => id === chat)!;
    return {
      bot,
      lines: state.lines[chat] ?? noLines,
      busy: state.live[keyOf(chat)] !== undefined,
      fault: state.faults[chat] || (state.live[keyOf(chat)] ? "" : state.failures[chat]),
      unsent: Boolean(state.returned[chat]),
      fresh: state.loaded[chat] === true && !hasBegun(chat),
      trails: state.trails,
    };
  });
  const { bot, lines, busy } = now;
  const [finding, find] = useState<{ first: Sought; at: number }>();
  useEffect(() => {
    // The same one may be looked for again.
    if (sought) find({ first: sought, at: performance.now() });
  }, [sought]);
  const [hit, setHit] = useState<string>();
  const [over, setOver] = useState<Over>();

  const trails = useMemo(
    () => now.trails.filter(({ sessionKey }) => store.ownerOf(sessionKey) === chat),
    [now.trails, store, chat],
  );
  const [rowsOf] = useState(createRows);
  const rows = useMemo(() => rowsOf(lines, trails), [rowsOf, lines, trails]);
  const reading = useReading(rows, () => store.loadEarlier(chat));

  const show = (line?: string, words?: string) => {
    setHit(line);
    // What is far away can't be drawn within an effect.
    if (line !== undefined) queueMicrotask(() => reading.show(line, words));
  };

  const acts = useMemo(
    () => ({
      chat,
      room: bot.room === true,
      send: (text: string, asked?: ChatLine) =>
        store.send(chat, saidNow(text, asked, store.snapshot().lines[chat] ?? []), {
          answers: asked ? answeredBy(text, asked) : "",
          to: asked && speakerOf(asked),
        }),
      openBot: (id: string) => store.select(id),
      openMenu: (at: Point, line: ChatLine) => setOver({ kind: "line", at, line }),
      openPictures: (items: readonly MediaItem[], start: number) =>
        setOver({ kind: "pictures", items, start }),
    }),
    [chat, bot.room, store],
  );

  const profile = (page?: "files") => onPanel({ kind: "profile", id: chat, ...(page && { page }) });
  const menu = useChatMenu(bot, {
    profile,
    rename: () => setOver({ kind: "rename" }),
    find: () => find({ first: { words: "" }, at: performance.now() }),
    remove: () => setOver({ kind: "delete" }),
  });
  const openMore = (at: Point) => setOver({ kind: "more", at });
  const close = () => setOver(undefined);

  return (
    <main className={styles.chat} style={toneStyle(bot.look)}>
      <ChatHead bot={bot} busy={busy} onBack={onBack} onProfile={() => profile()} onMore={openMore} />
      {finding && (
        <Find
          key={finding.at}
          first={finding.first}
          lines={lines}
          onHit={show}
          onEarlier={() => store.loadEarlier(chat)}
          onClose={() => {
            find(undefined);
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
          <Approvals bot={bot} busy={busy} />
          {now.fault && (
            <p className={styles.fault}>
              {now.unsent ? "没发出去" : "没做完"}：{now.fault}
            </p>
          )}
        </div>
      </div>
      <LiveRegion rows={rows} />
      <div className={styles.end}>
        {reading.away && (
          <button type="button" className={styles.down} aria-label="回到最新" onClick={reading.toEnd}>
            <Icon name="down" size={18} />
          </button>
        )}
        {now.fresh && !busy && <Starters chat={chat} onPick={(text) => acts.send(text)} />}
        <Composer bot={bot} busy={busy} />
      </div>

      {over?.kind === "more" && <MessageMenu at={over.at} onClose={close} groups={menu} />}
      {over?.kind === "line" && <LineMenu chat={chat} at={over.at} line={over.line} onClose={close} />}
      {over?.kind === "pictures" && (
        <MediaViewer items={over.items} start={over.start} look={bot.look} onClose={close} />
      )}
      {over?.kind === "rename" && <RenameEntry bot={bot} onClose={close} />}
      {over?.kind === "delete" && <DeleteEntry bot={bot} onClose={close} />}
    </main>
  );
}
