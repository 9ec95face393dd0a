/*
 * Draws the marks over a picture and lets their notes be opened and written. Regions and strokes
 * are shapes in an SVG that runs from 0 to 1 both ways, while badges and the note are HTML placed
 * by the same fractions, so they stay together at any size. No mark is kept or changed here:
 * presses and typing go out through the callbacks, and the new marks come back as props.
 */
import { type MouseEvent, useEffect, useRef } from "react";
import { Button, IconButton } from "../kit/Button.tsx";
import { composing } from "../kit/keyboard.ts";
import type { Size } from "../kit/size.ts";
import styles from "./MarkLayer.module.css";
import {
  anchorOf,
  hueColor,
  longestNote,
  type Mark,
  numbered,
  type Pin,
  type Region,
  type Spot,
  strokePath,
} from "./marks.ts";

interface MarkLayerProps {
  marks: readonly Mark[];
  /** The mark that is being drawn. */
  live?: Mark;
  /** The mark whose note is being written. */
  open?: string;
  /** It had none before. */
  fresh: boolean;
  /** The picture as it is on the screen. */
  size: Size;
  onOpen(id: string): void;
  onChange(id: string, note: string): void;
  onDone(): void;
  onRemove(id: string): void;
}

/** The marks of a picture, exactly over it. */
export function MarkLayer({ marks, live, open, fresh, size, ...on }: MarkLayerProps) {
  const places = numbered(marks);
  // This is -1 when no mark is open or the open one has no number; places[-1] is then undefined,
  // and neither veil nor note is drawn.
  const number = places.findIndex(({ id }) => id === open);
  const opened = places[number];
  return (
    <div className={styles.layer}>
      <svg viewBox="0 0 1 1" preserveAspectRatio="none" aria-hidden="true">
        {opened?.kind === "region" && <Veil {...opened.rect} />}
        {marks.map((mark) => (
          <MarkShape key={mark.id} mark={mark} open={mark.id === open} />
        ))}
        {live && <MarkShape mark={live} drafting />}
      </svg>
      {places.map((mark, index) => (
        <Badge
          key={mark.id}
          number={index + 1}
          hue={mark.hue}
          at={anchorOf(mark)}
          open={mark.id === open}
          title={mark.note.trim()}
          onClick={() => on.onOpen(mark.id)}
        />
      ))}
      {opened && (
        <NotePopover
          key={opened.id}
          mark={opened}
          number={number + 1}
          fresh={fresh}
          size={size}
          onChange={(note) => on.onChange(opened.id, note)}
          onDone={on.onDone}
          onRemove={() => on.onRemove(opened.id)}
        />
      )}
    </div>
  );
}

/** Darkens all but the region. */
const Veil = ({ x, y, width, height }: Region["rect"]) => (
  <path
    fill="rgb(15 23 32 / 0.18)"
    fillRule="evenodd"
    d={`M0 0H1V1H0Z M${x} ${y}h${width}v${height}h${-width}Z`}
  />
);

interface MarkShapeProps {
  mark: Mark;
  open?: boolean;
  drafting?: boolean;
}

function MarkShape({ mark, open = false, drafting = false }: MarkShapeProps) {
  // A pin has no shape of its own; its badge is all that shows.
  if (mark.kind === "pin") return null;
  // The points are laid out for the 1 by 1 view box. A width of 3.5 would cover all of that box,
  // so styles.line has to keep lines from scaling with it.
  if (mark.kind === "stroke")
    return (
      <path
        className={styles.line}
        d={strokePath(mark.points, 1, 1)}
        stroke={hueColor(mark.hue, 0.92)}
        strokeWidth={3.5}
      />
    );
  // Two outlines lie on each other: a wider white one below keeps the coloured one visible on a
  // picture of the same hue. The open region is solid and unfilled, one being drawn is dashed and
  // unfilled, and the others are dashed with a faint fill.
  return (
    <>
      <rect
        {...mark.rect}
        className={styles.line}
        stroke="rgb(255 255 255 / 0.7)"
        strokeWidth={open ? 4 : 3.5}
        style={{ fill: open || drafting ? "none" : hueColor(mark.hue, 0.08) }}
      />
      <rect
        {...mark.rect}
        className={styles.line}
        stroke={hueColor(mark.hue)}
        strokeWidth={2}
        strokeDasharray={open ? undefined : drafting ? "6 4" : "5 3"}
      />
    </>
  );
}

/** Presses on what lies over the picture are none on the picture. */
const own = {
  // The layer is a child of the picture's element, so without this a press here would bubble up to
  // the handlers that make marks.
  onPointerDown: (event: MouseEvent) => event.stopPropagation(),
  onClick: (event: MouseEvent) => event.stopPropagation(),
};

interface BadgeProps {
  number: number;
  hue: number;
  at: Spot;
  open: boolean;
  title: string;
  onClick(): void;
}

/**
 * Stands 22px above its spot, but is held inside the picture. At y 0.01 of a 400px high picture it
 * would start at 4 - 22 = -18px, so max() puts it at 0.
 */
const Badge = ({ number, hue, at, open, title, onClick }: BadgeProps) => (
  <button
    type="button"
    className={styles.badge}
    data-open={open || undefined}
    style={{
      left: `min(${at.x * 100}%, 100% - 22px)`,
      top: `max(${at.y * 100}% - 22px, 0px)`,
      background: hueColor(hue),
    }}
    title={title || undefined}
    aria-label={title ? `评论 ${number}：${title}` : `评论 ${number}`}
    aria-expanded={open}
    onPointerDown={own.onPointerDown}
    onClick={(event) => {
      // Does what own.onClick does, which can't be used as it is because this click must also open
      // the mark.
      event.stopPropagation();
      onClick();
    }}
  >
    {number}
  </button>
);

interface NotePopoverProps {
  mark: Pin | Region;
  number: number;
  fresh: boolean;
  size: Size;
  onChange(note: string): void;
  /** Enter; Escape is the viewer's. */
  onDone(): void;
  onRemove(): void;
}

/**
 * In pixels; placeOf needs it to keep the note from running out at the right.
 */
const noteWidth = 260;
/** Below it there is no room under a mark. */
const low = 0.62;

/**
 * Spots are fractions of the picture, the left edge is in pixels. With x 0.9 and a width of 800,
 * 720 - 12 = 708 is cut to 800 - 260 = 540; a picture narrower than the note gives 0. A mark that
 * ends at 0.5 has its note 12px below it. One that ends at 0.8 and is anchored at 0.7 has it
 * above, 30% + 30px from the bottom, which clears the badge.
 */
function placeOf(mark: Pin | Region, { width }: Size) {
  const { y: top } = anchorOf(mark);
  const bottom = mark.kind === "region" ? mark.rect.y + mark.rect.height : top;
  const left = Math.max(0, Math.min(anchorOf(mark).x * width - 12, width - noteWidth));
  return bottom < low
    ? { left, top: `calc(${bottom * 100}% + 12px)` }
    : { left, bottom: `calc(${(1 - top) * 100}% + 30px)` };
}

function NotePopover({ mark, number, fresh, size, ...on }: NotePopoverProps) {
  const field = useRef<HTMLTextAreaElement>(null);
  // Runs once for each popover. MarkLayer keys the popover by the mark's id, so opening another
  // mark makes a new one and the focus goes there too.
  useEffect(() => field.current?.focus({ preventScroll: true }), []);
  return (
    <div
      className={styles.note}
      role="dialog"
      aria-label={`评论 ${number}`}
      style={placeOf(mark, size)}
      {...own}
    >
      <span className={styles.number} style={{ background: hueColor(mark.hue) }} aria-hidden="true">
        {number}
      </span>
      <textarea
        ref={field}
        rows={2}
        maxLength={longestNote}
        value={mark.note}
        aria-label="说明"
        placeholder={mark.kind === "region" ? "框出的这块要怎么改" : "这里要怎么改"}
        onChange={({ target }) => on.onChange(target.value)}
        onKeyDown={(event) => {
          // While an input method is composing, Enter and Backspace belong to it and must not
          // close the note or remove the mark.
          if (composing(event)) return;
          const erases = event.key === "Backspace" || event.key === "Delete";
          // Shift+Enter is left to make a new line. Erasing in an empty note removes the mark, but
          // not on a repeated key, so holding Backspace to clear the text stops once it is empty.
          if (event.key === "Enter" && !event.shiftKey) on.onDone();
          else if (erases && !mark.note && !event.repeat) on.onRemove();
          else return;
          // Reached only by keys that did something here; the others, Escape among them, returned
          // above and go on to the viewer.
          event.preventDefault();
          event.stopPropagation();
        }}
      />
      <div className={styles.foot}>
        <IconButton
          name="trash"
          label={`删掉第 ${number} 处`}
          hint="删掉这一处"
          size={26}
          onClick={on.onRemove}
        />
        <Button
          size={28}
          title="回车"
          style={{ background: hueColor(mark.hue), color: "white" }}
          onClick={on.onDone}
        >
          {fresh ? "添加" : "保存"}
        </Button>
      </div>
    </div>
  );
}
