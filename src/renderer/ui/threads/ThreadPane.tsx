import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
} from "react";
import { flushSync } from "react-dom";
import { isOwner } from "../../../shared/link.ts";
import { stillOpen } from "../../app/model/approvals.ts";
import { rosterOf } from "../../app/model/bots.ts";
import type { FaultAction } from "../../app/model/faults.ts";
import { type ChatLine, keyOfLine } from "../../app/model/lines.ts";
import type { Entry, Listing } from "../../app/model/listings.ts";
import { newTurn } from "../../app/model/live.ts";
import { idOf } from "../../app/model/session-keys.ts";
import { markInThread, undeletedIn } from "../../app/model/status.ts";
import { lead } from "../../app/route.ts";
import { useStore } from "../../app/store/store.ts";
import { Activity } from "../chat/Activity.tsx";
import { FailureNote } from "../chat/FailureNote.tsx";
import { Running } from "../chat/Running.tsx";
import { ToEnd } from "../chat/ToEnd.tsx";
import { useRows } from "../chat/useRows.ts";
import { Button, IconButton } from "../kit/Button.tsx";
import { flash } from "../kit/flash.ts";
import { Hint } from "../kit/Hint.tsx";
import { composing, writes } from "../kit/keyboard.ts";
import { useFocusBack } from "../kit/layers.ts";
import { commands, onMac } from "../kit/mac.ts";
import { opened } from "../kit/opened.tsx";
import { sidebarWidth, usePaneResize } from "../kit/pane.tsx";
import { WordsOf } from "../kit/words.ts";
import { isWriting } from "../kit/writing.ts";
import { FindBar } from "../message/FindBar.tsx";
import { LiveRegion } from "../message/LiveRegion.tsx";
import { hearPresses } from "../message/press.ts";
import { QuoteSelection } from "../message/quoting/QuoteSelection.tsx";
import { type Removal, Removed } from "../message/Removed.tsx";
import { toneStyle } from "../message/tone.ts";
import { Answer, type AnswerHandle } from "./Answer.tsx";
import { useFilesRefused } from "./files-refused.ts";
import { type Reading, useReading } from "./reading.ts";
import { stateOf, stateWords } from "./rules.ts";
import { ThreadLines } from "./ThreadLines.tsx";
import { type Asked, ThreadMenu } from "./ThreadMenu.tsx";
import styles from "./ThreadPane.module.css";

const HotelPage = opened(async () => (await import("../cards/listing/HotelPage.tsx")).HotelPage, "beside");

const nothing: readonly ChatLine[] = [];

/** The person has said it: with that, the kept end of a long task may begin. */
const isOwn = (line?: ChatLine) => line?.role === "user" && line.nonce !== undefined;

/** What the chat calls a task that is no longer listed. */
function titleIn(lines: readonly ChatLine[] = [], key: string): string | undefined {
  const line = lines.find((line) => line.role === "thread" && line.key === key);
  return line?.role === "thread" ? line.title : undefined;
}

/** An open thread, beside the chat. */
export function ThreadPane({ threadKey }: { threadKey: string }) {
  const [{ title, stored, sidebar }, store] = useStore(({ threads, lines, prefs }) => ({
    title: threads[threadKey]?.title ?? titleIn(lines[idOf(threadKey) ?? ""], threadKey) ?? "任务",
    stored: prefs.threadWidth,
    sidebar: sidebarWidth(prefs),
  }));
  const { width, handle } = usePaneResize({
    stored,
    onStore: (threadWidth) => store.setPrefs({ threadWidth }),
    sidebar,
    base: 420,
    min: 320,
    label: "调整线程大小",
  });
  useFocusBack();
  const { refused, hear } = useFilesRefused();
  const [finding, setFinding] = useState<{ thread: string }>();
  const onFinding = useCallback(
    (on: boolean) => setFinding(on ? { thread: threadKey } : undefined),
    [threadKey],
  );
  // Cards have fields of their own.
  const write = (pane: HTMLElement) =>
    pane.querySelector<HTMLElement>("[data-answer]")?.focus({ preventScroll: true });
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const pane = event.currentTarget;
    if (!pane.contains(event.target as Node) || event.nativeEvent.defaultPrevented || composing(event))
      return;
    if (event.key === "Escape") store.openThread();
    else if (commands(event.nativeEvent, "f")) {
      event.preventDefault();
      onFinding(true);
    } else if (writes(event.nativeEvent) && !isWriting()) write(pane);
  };
  /** As in the chat, what is typed after a press on the words is written. */
  const onClick = ({ currentTarget, target }: MouseEvent<HTMLElement>) => {
    const pressed = target as Element;
    const idle = currentTarget.contains(pressed) && !pressed.closest("a, button, summary") && !isWriting();
    if (idle && getSelection()?.isCollapsed) write(currentTarget);
  };
  return (
    <aside
      className={styles.pane}
      style={{ "--width": `${width}px` } as CSSProperties}
      aria-label={`${title}的线程`}
      onKeyDown={onKeyDown}
      onClick={onClick}
      {...hear}
    >
      {handle}
      <WordsOf key={threadKey} value={threadKey}>
        <Thread
          threadKey={threadKey}
          title={title}
          refused={refused}
          finding={finding?.thread === threadKey ? finding : undefined}
          onFinding={onFinding}
        />
      </WordsOf>
    </aside>
  );
}

interface ThreadProps {
  threadKey: string;
  title: string;
  /** Somebody has just brought a file. */
  refused: boolean;
  /** Words are being looked for; another object each time that somebody asks for it. */
  finding?: object;
  onFinding(on: boolean): void;
}

function Thread({ threadKey: key, title, refused, finding, onFinding }: ThreadProps) {
  /** Its chat keeps the marks. */
  const home = idOf(key) ?? "";
  const [{ thread, state, live, lines, loaded, hidden, bots, failure, fault, own, more, waiting }, store] =
    useStore((now, store) => ({
      thread: now.threads[key],
      state: stateOf(now, key),
      live: now.live[key] !== undefined,
      lines: now.threadLines[key],
      loaded: now.loaded[key] === true,
      hidden: now.hiddenLines[home],
      failure: now.failures[key],
      fault: now.faults[key],
      own: isOwner(now.link),
      bots: now.bots,
      more: store.hasEarlier(key),
      waiting: stillOpen(now.approvals, Date.now()).some(({ sessionKey }) => sessionKey === key),
    }));
  const roster = rosterOf(bots);
  const bot = thread?.bot ?? home;
  const look = roster.get(bot)?.look;
  const shown = useMemo(() => undeletedIn(key, lines ?? nothing, hidden), [key, lines, hidden]);
  const rows = useRows(shown, { busy: live || state === "running" });
  const reply = thread?.from !== undefined;
  const answer = useRef<AnswerHandle>(null);
  const [page, setPage] = useState<{ listing: Listing; entry: Entry; from?: Entry }>();
  const onEntry = useCallback((listing: Listing, entry: Entry) => setPage({ listing, entry }), []);
  const reading = useReading({
    count: lines && rows.length,
    last: rows.at(-1)?.key,
    onTop: () => more && void store.loadEarlier(key),
  });
  /** What is said or looked for stands beneath a hotel's page. */
  const uncover = () => setPage(undefined);
  useReveal(key, loaded, reading, uncover);
  const [asked, ask] = useState<Asked>();
  const { scroller } = reading;
  useEffect(
    () => hearPresses(scroller.current!, (at, line, picture) => ask({ at, line, picture })),
    [scroller],
  );
  const offers = (action: FaultAction) =>
    action === "retry" || action === "usage" || (own && action === "model");
  const act = async (action: FaultAction) => {
    if (action === "usage") {
      lead("halvexbot://settings?id=usage");
      return;
    }
    if (action === "model") await store.host.call("sessions.patch", { key, model: null });
    await store.retryThread(key);
  };
  const [removed, setRemoved] = useState<Removal>();
  const endRemoval = useCallback(() => setRemoved(undefined), []);
  const remove = (line: ChatLine) => {
    const hide = (on: boolean) => store.hideLine(home, markInThread(key, line), on);
    hide(true);
    setRemoved({ count: 1, bring: () => hide(false) });
  };
  const elsewhere = !live && state === "running" && thread?.updatedAt;
  const onSend = () => {
    uncover();
    reading.follow();
  };
  const turn = useMemo(() => (elsewhere ? newTurn(key, elsewhere) : undefined), [key, elsewhere]);

  return (
    <>
      <header className={styles.header} data-drag data-lights={onMac || undefined}>
        <div className={styles.what}>
          <p>
            {reply ? "线程" : "异步任务"}
            {thread?.closed ? " · 已关闭" : state && ` · ${stateWords[state]}`}
          </p>
          <h2 title={title}>{title}</h2>
        </div>
        {state === undefined || thread?.closed ? null : state === "running" ? (
          <Button size={28} onClick={() => store.stopThread(key)}>
            停下
          </Button>
        ) : (
          <Hint label="从列表里收起，记录还在" side="bottom">
            <Button size={28} onClick={() => store.closeThread(key)}>
              关闭线程
            </Button>
          </Hint>
        )}
        <IconButton name="search" label="在线程中查找" onClick={() => onFinding(true)} />
        <IconButton
          className={styles.close}
          name="close"
          label="收起"
          iconSize={14}
          onClick={() => store.openThread()}
        />
      </header>
      {finding && (
        <div className={styles.finding}>
          <FindBar
            asked={finding}
            label="在线程中查找"
            lines={shown}
            more={more || !loaded}
            onShow={(id, part) => {
              const line = shown.find((line) => line.id === id);
              const row = line && rowOf(scroller, line);
              if (!row) return undefined;
              flushSync(uncover);
              reading.show(row, part(row));
              return row;
            }}
            onClose={() => {
              onFinding(false);
              answer.current?.focus();
            }}
          />
        </div>
      )}
      <div
        className={styles.body}
        ref={scroller}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys scroll it
        tabIndex={0}
        role="log"
        aria-label="线程里的消息"
        aria-live="off"
        hidden={page !== undefined}
        // A message's menu takes the focus from no field.
        onMouseDown={(event) => event.button === 2 && event.preventDefault()}
      >
        {lines ? (
          <div className={styles.lines} ref={reading.book} style={look && toneStyle(look)}>
            <ThreadLines
              threadKey={key}
              bot={bot}
              rows={rows}
              task={!reply && !more && (loaded || !isOwn(rows[0]?.line))}
              answer={answer}
              onEntry={onEntry}
            >
              {look && (
                <Running
                  session={key}
                  lines={lines}
                  above={shown.at(-1)}
                  look={look}
                  bots={roster}
                  waiting={waiting}
                />
              )}
              {turn && (
                <Activity turn={turn} look={look} mood={waiting ? "waiting" : "working"} waiting={waiting} />
              )}
              {failure && state === "failed" && <FailureNote failure={failure} offers={offers} onAct={act} />}
            </ThreadLines>
          </div>
        ) : (
          <p className={styles.loading}>正在载入…</p>
        )}
      </div>
      {reading.since !== undefined && !page && (
        <div className={styles.end}>
          <ToEnd rows={rows} since={reading.since} onClick={reading.follow} />
        </div>
      )}
      {page && (
        <div className={styles.page}>
          <HotelPage
            listing={page.listing}
            entry={page.entry}
            live={!live}
            onBack={() =>
              setPage(page.from === "all" ? { ...page, entry: "all", from: undefined } : undefined)
            }
            onPick={(entry) => setPage({ ...page, entry, from: page.entry })}
            onSend={(text) => {
              uncover();
              void store.sendThread(key, text);
            }}
          />
        </div>
      )}
      {lines && <LiveRegion rows={rows} />}
      <QuoteSelection
        scope={scroller}
        label="添加到线程"
        onQuote={(text) => answer.current?.write(`${text.replace(/^/gm, "> ")}\n\n`)}
      />
      {asked && lines && (
        <ThreadMenu
          threadKey={key}
          title={title}
          asked={asked}
          lines={lines}
          // In a task all that it has reported since would go, too.
          idle={reply && !live && state !== "running"}
          onReply={(words) => answer.current?.quote(words)}
          onRewrite={(line) => answer.current?.rewrite(line)}
          onDelete={remove}
          onClose={() => ask(undefined)}
        />
      )}
      {fault && (
        <p className={styles.fault} role="status">
          {fault}
        </p>
      )}
      {removed && <Removed removed={removed} onDone={endRemoval} />}
      <Answer ref={answer} threadKey={key} reply={reply} refused={refused} onSend={onSend} />
    </>
  );
}

const rowOf = ({ current: list }: Reading["scroller"], line: ChatLine) =>
  list?.querySelector<HTMLElement>(`[data-row="${CSS.escape(keyOfLine(line))}"]`);

const strides = 10;

/** Goes to the line that another screen wants to be seen here. */
function useReveal(key: string, there: boolean, { scroller, show }: Reading, uncover: () => void): void {
  const [wanted, store] = useStore(({ reveal }) => (reveal?.thread === key ? reveal : undefined));
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each wish
  useEffect(() => {
    if (!wanted || !there) return;
    uncover();
    const { line, at } = wanted;
    const find = (lines: readonly ChatLine[]) => lines.find(({ id }) => id === line);
    const go = async () => {
      const found = await store.findEarlier(key, find, { strides }).catch(() => undefined);
      store.endReveal(at);
      if (!found) return store.fault(key, "这条消息太早了，没翻到。");
      // What has just come is drawn by then.
      await new Promise(requestAnimationFrame);
      const row = rowOf(scroller, found);
      if (!row) return store.fault(key, "这条消息已经删除了。");
      show(row);
      flash(row);
    };
    void go();
  }, [wanted, there]);
}
