import type { MouseEvent } from "react";
import type { Bot } from "../../../src/renderer/app/model/bots.ts";
import { rosterOf } from "../../../src/renderer/app/model/bots.ts";
import { keyOf } from "../../../src/renderer/app/model/session-keys.ts";
import { preview, stamp } from "../../../src/renderer/ui/entry/entry-texts.ts";
import { classes } from "../../../src/renderer/ui/kit/classes.ts";
import { Icon } from "../../../src/renderer/ui/kit/Icon.tsx";
import type { Point } from "../../../src/renderer/ui/kit/Menu.tsx";
import { useToday } from "../../../src/renderer/ui/kit/today.ts";
import { Badge, Crown } from "../../../src/renderer/ui/sidebar/Marks.tsx";
import { NameField } from "../../../src/renderer/ui/sidebar/NameField.tsx";
import { useStore } from "../../store/store.ts";
import { usePress } from "../chat/press.ts";
import { Face } from "../kit/Face.tsx";
import { useDragged } from "./drag.ts";
import styles from "./Sidebar.module.css";
import { signsOf, tellingIn } from "./telling.ts";

export interface EntryProps {
  bot: Bot;
  /** The section that it stands in. */
  zone: string;
  /** Its name is being written. */
  renaming: boolean;
  onRenamed(name?: string): void;
  onOpen(id: string): void;
  onMenu(at: Point, bot: Bot): void;
}

/** A chat among the pins, with its face above its name. */
export function Tile({
  bot,
  zone,
  renaming,
  onRenamed,
  onOpen,
  onMenu,
  alone,
}: EntryProps & { alone: boolean }) {
  const [{ busy, primary }] = useStore(({ live, defaultId }) => ({
    busy: live[keyOf(bot.id)] !== undefined,
    primary: defaultId === bot.id,
  }));
  return (
    <Frame kind="tile" {...{ bot, zone, renaming, onOpen, onMenu }}>
      <span className={styles.face}>
        <Face bot={bot} size={alone ? 56 : 48} busy={busy} />
        <News bot={bot} over />
      </span>
      <span className={styles.name}>
        <Name {...{ bot, renaming, onRenamed }} />
        {primary && <Crown />}
      </span>
    </Frame>
  );
}

/** A chat of the list, with its last words. */
export function Row({ bot, zone, renaming, onRenamed, onOpen, onMenu }: EntryProps) {
  useToday();
  const [now] = useStore((state, store) => {
    const { link, lines, live, drafts, selection, covered, bots } = state;
    const own = lines[bot.id];
    const open = selection === bot.id && !covered;
    const { waits, stuck } = tellingIn(state, store, bot.id);
    return {
      // Without a link nobody knows.
      busy: live[keyOf(bot.id)] !== undefined && link.phase === "ready",
      draft: open ? undefined : drafts[bot.id]?.trim(),
      waits,
      stuck: stuck?.text,
      failed: stuck?.why === "failed",
      words: preview(own, rosterOf(bots)),
      at: own?.findLast((line) => line.at !== undefined)?.at,
    };
  });
  return (
    <Frame kind="row" {...{ bot, zone, renaming, onOpen, onMenu }}>
      <Face bot={bot} size={48} busy={now.busy} />
      <span className={styles.words}>
        <span className={styles.name}>
          <Name {...{ bot, renaming, onRenamed }} />
        </span>
        <span className={styles.sub}>
          {now.busy ? (
            "在做事…"
          ) : now.stuck ? (
            <>
              <b>{now.failed ? "没做完：" : "没发出去："}</b>
              {now.stuck}
            </>
          ) : now.draft ? (
            <>
              <b>草稿：</b>
              {now.draft}
            </>
          ) : now.waits ? (
            <>
              <b>等你处理：</b>
              {now.waits}
            </>
          ) : (
            now.words
          )}
        </span>
      </span>
      <span className={styles.side}>
        {now.at !== undefined && <time>{stamp(now.at)}</time>}
        <News bot={bot} />
      </span>
    </Frame>
  );
}

interface FrameProps extends Omit<EntryProps, "onRenamed"> {
  kind: "tile" | "row";
  children: React.ReactNode;
}

function Frame({ kind, bot, zone, renaming, onOpen, onMenu, children }: FrameProps) {
  const [{ current }] = useStore(({ selection }) => ({ current: selection === bot.id }));
  const { source, onto, id: dragged } = useDragged();
  const press = usePress((at) => onMenu(at, bot));
  const shared = {
    className: classes(`bot-${kind}`, styles[kind]),
    "data-current": current || undefined,
    "data-dragged": dragged === bot.id || undefined,
    ...onto(`${kind}:${bot.id}`, { zone, before: bot.id }),
  };
  // A field stands in it.
  if (renaming) return <div {...shared}>{children}</div>;
  const open = (event: MouseEvent) => {
    if (!event.defaultPrevented) onOpen(bot.id);
  };
  return (
    <button type="button" {...shared} {...source(bot.id, bot.name)} {...press} onClick={open}>
      {children}
    </button>
  );
}

const Name = ({ bot, renaming, onRenamed }: Pick<EntryProps, "bot" | "renaming" | "onRenamed">) =>
  renaming ? (
    <NameField id={bot.id} name={bot.name} maxLength={40} label="新名字" onDone={onRenamed} />
  ) : (
    <span className={styles.cut} title={bot.name}>
      {bot.name}
    </span>
  );

/** How much is new in a chat, that it waits for the person, or that something did not go out. */
function News({ bot, over }: { bot: Bot; over?: boolean }) {
  const [signs] = useStore((state, store) => signsOf(tellingIn(state, store, bot.id)));
  return <Badge {...signs} over={over} />;
}

/** For what is folded away. */
export const Chevron = ({ open }: { open: boolean }) => (
  <span className={styles.chevron} data-open={open || undefined}>
    <Icon name="chevron" size={12} />
  </span>
);
