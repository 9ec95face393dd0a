import { type ComponentProps, memo, type ReactNode, useEffect, useId, useRef } from "react";
import type { Bot } from "../../app/model/bots.ts";
import { rosterOf } from "../../app/model/bots.ts";
import { undeleted } from "../../app/model/status.ts";
import { useStore } from "../../app/store/store.ts";
import { preview, stamp } from "../entry/entry-texts.ts";
import { Face } from "../entry/Face.tsx";
import { useMood } from "../entry/mood.ts";
import { Avatar } from "../kit/Avatar.tsx";
import { classes } from "../kit/classes.ts";
import { useFileDrop } from "../kit/file-drop.ts";
import type { Point } from "../kit/Menu.tsx";
import { Peek } from "../kit/Peek.tsx";
import styles from "./Entry.module.css";
import { Badge, Crown, Keycap } from "./Marks.tsx";
import { NameField } from "./NameField.tsx";
import { type Signs, useRow, useSigns } from "./signs.ts";

export type Form = "row" | "tile" | "rail";

/** What entries ask of the sidebar; the same as long as it lives. */
export interface Acts {
  open(id: string): void;
  /** Opens the entry with these in its draft. */
  bring(id: string, files: File[]): void;
  menu(bot: Bot, form: Form, at: Point): void;
  /** Ends the change of the entry's name; without a name it keeps its own. */
  renamed(bot: Bot, name?: string): void;
}

interface EntryProps {
  bot: Bot;
  acts: Acts;
  /** The digit that opens the entry, while the digits are shown. */
  slot?: number;
  renaming?: boolean;
  menuOpen?: boolean;
}

interface PressProps
  extends Pick<EntryProps, "bot" | "acts" | "renaming" | "menuOpen">,
    ComponentProps<"button"> {
  form: Form;
  current: boolean;
  "data-narrow"?: boolean;
}

/** The button that an entry is; while its name is being changed it is none, for a button holds no field. */
function Press({ bot, form, acts, current, renaming, menuOpen, children, ...rest }: PressProps) {
  const button = useRef<HTMLButtonElement>(null);
  const { over, drop } = useFileDrop((files) => acts.bring(bot.id, files));
  // A chat that was opened from elsewhere may stand far down the list.
  useEffect(() => {
    if (current) button.current?.scrollIntoView({ block: "nearest" });
  }, [current]);
  const marks = { "data-flip": `${form}:${bot.id}`, "data-current": current || undefined };
  if (renaming) {
    return (
      <div className={rest.className} data-narrow={rest["data-narrow"]} {...marks}>
        {children}
      </div>
    );
  }
  return (
    <button
      ref={button}
      type="button"
      aria-label={bot.name}
      aria-current={current || undefined}
      data-menu-open={menuOpen || over || undefined}
      {...marks}
      {...rest}
      {...drop}
      onClick={() => acts.open(bot.id)}
      onContextMenu={(event) => {
        event.preventDefault();
        acts.menu(bot, form, { x: event.clientX, y: event.clientY });
      }}
    >
      {children}
    </button>
  );
}

interface NameProps extends Pick<EntryProps, "bot" | "acts" | "renaming"> {
  primary: boolean;
}

function Name({ bot, acts, primary, renaming }: NameProps) {
  if (renaming) {
    return (
      <NameField
        id={bot.id}
        name={bot.name}
        maxLength={40}
        label="新名字"
        onDone={(name) => acts.renamed(bot, name)}
      />
    );
  }
  return (
    <span className={styles.name}>
      <span className={styles.cut}>{bot.name}</span>
      {primary && <Crown />}
    </span>
  );
}

interface RowProps extends EntryProps {
  /** In the narrow layout faces are larger and times are shown. */
  narrow: boolean;
}

export const Row = memo(function Row({ bot, acts, slot, renaming, menuOpen, narrow }: RowProps) {
  const { current, primary, waits, unread, stuck, lead, text, at } = useRow(bot.id);
  const mood = useMood(bot.id);
  const about = useId();
  return (
    <Press
      bot={bot}
      form="row"
      acts={acts}
      current={current}
      renaming={renaming}
      menuOpen={menuOpen}
      className={classes("bot-row", styles.row)}
      title={bot.name}
      data-narrow={narrow || undefined}
      data-new={waits || unread > 0 || undefined}
      aria-describedby={`${about} ${about}side`}
    >
      <span className={styles.face} data-flip={`face:row:${bot.id}`}>
        <Face bot={bot} size={narrow ? 50 : 40} mood={mood} />
      </span>
      <span className={styles.words} data-fade>
        <Name bot={bot} acts={acts} primary={primary} renaming={renaming} />
        <span className={styles.sub} id={about}>
          {lead && <b>{lead}</b>}
          {text}
        </span>
      </span>
      <span className={styles.side} id={`${about}side`} data-fade>
        {slot ? (
          <Keycap slot={slot} />
        ) : (
          <>
            {narrow && at !== undefined && <time className={styles.time}>{stamp(at)}</time>}
            <Badge waits={waits} unread={unread} stuck={stuck} />
          </>
        )}
      </span>
    </Press>
  );
});

export interface PeekedProps extends EntryProps {
  /** A menu is open or something is dragged: no cards now. */
  still: boolean;
}

export const Tile = memo(function Tile({ bot, acts, slot, renaming, menuOpen, still }: PeekedProps) {
  const { current, primary, ...signs } = useSigns(bot.id);
  const mood = useMood(bot.id);
  const about = useId();
  return (
    <Peek content={<Card bot={bot} />} disabled={still || renaming}>
      <Press
        bot={bot}
        form="tile"
        acts={acts}
        current={current}
        renaming={renaming}
        menuOpen={menuOpen}
        className={classes("bot-tile", styles.tile)}
        aria-describedby={about}
      >
        <span className={styles.face} id={about} data-flip={`face:tile:${bot.id}`}>
          <Avatar look={bot.look} size={55} mood={mood} />
          <Corner slot={slot} {...signs} />
        </span>
        <span className={styles.under} data-fade>
          <Name bot={bot} acts={acts} primary={primary} renaming={renaming} />
        </span>
      </Press>
    </Peek>
  );
});

export const RailItem = memo(function RailItem({ bot, acts, slot, menuOpen, still }: PeekedProps) {
  const { current, primary, ...signs } = useSigns(bot.id);
  const mood = useMood(bot.id);
  const about = useId();
  return (
    <Peek content={<Card bot={bot} />} disabled={still}>
      <Press
        bot={bot}
        form="rail"
        acts={acts}
        current={current}
        menuOpen={menuOpen}
        className={classes("rail-item", styles.item)}
        aria-describedby={about}
      >
        <span className={styles.face} id={about}>
          <Face bot={bot} size={40} mood={mood} />
          {primary && <Star />}
          <Corner slot={slot} {...signs} />
        </span>
      </Press>
    </Peek>
  );
});

const Star = (): ReactNode => (
  <span className={styles.star} role="img" aria-label="主 Bot">
    ★
  </span>
);

const Corner = ({ slot, ...signs }: { slot?: number } & Omit<Signs, "current" | "primary">): ReactNode =>
  slot ? <Keycap slot={slot} over /> : <Badge {...signs} over />;

/** What the pointer learns of an entry that shows only its face. */
function Card({ bot }: { bot: Bot }) {
  const [text] = useStore(({ lines, hiddenLines, bots }) =>
    preview(undeleted(lines[bot.id], hiddenLines[bot.id]), rosterOf(bots)),
  );
  return (
    <div className={styles.card}>
      <div className={styles.head}>
        {!bot.members && <Avatar look={bot.look} size={18} />}
        <b className={styles.cut}>{bot.name}</b>
      </div>
      <p className={styles.latest}>{text || "还没有消息"}</p>
    </div>
  );
}
