/*
 * Shows one item of a list at a time, with the bars, tools and ask field around it. The index
 * picks the item, useAddresses supplies its address or problem, and Shown puts it on the stage.
 * One view and one markup are made here and shared by the stage, the bars, the wheel and the keys,
 * so these agree on zoom and marks. Optional callbacks decide what is offered: without annotate,
 * for example, there is no button for marking.
 */
import { type ReactNode, useRef, useState } from "react";
import type { Look } from "../../app/model/looks.ts";
import { useActing } from "../kit/acting.ts";
import { useSize } from "../kit/size.ts";
import type { MediaItem } from "../message/visuals.ts";
import { AskBar } from "../preview/AskBar.tsx";
import styles from "./MediaViewer.module.css";
import { Shown } from "./Shown.tsx";
import { Strip } from "./Strip.tsx";
import { Around, Tools, TopBar } from "./Tools.tsx";
import { undecoded, useAddresses } from "./useAddresses.ts";
import { useKeys } from "./useKeys.ts";
import { useMarkup } from "./useMarkup.ts";
import { useView } from "./useView.ts";
import { useWheel } from "./useWheel.ts";
import { ViewerFrame } from "./ViewerFrame.tsx";
import { captionOf, placeholderOf } from "./viewer-texts.ts";
import { isNarrow, wrap } from "./zoom.ts";

/** The original with the marks drawn into it. */
type MarkedPicture = File;

export interface MediaViewerProps {
  items: readonly MediaItem[];
  /** Where to begin, counted around. */
  start: number;
  /** A video that is shown first begins to play. */
  autoPlay?: boolean;
  /** Of the chat's Bot or room. */
  look: Look;
  /** What the drafts of marks belong to, such as the chat. */
  scope?: string;
  onClose(): void;
  ask?(text: string, item: MediaItem): void;
  /** What the Bot says to it. */
  answer?: ReactNode;
  /** What the Bot needs from the person meanwhile. */
  waiting?: ReactNode;
  /** Fails when the picture can't go out. */
  annotate?(text: string, picture: MarkedPicture): Promise<void>;
}

/** Pictures and videos over the whole window beside the list, to look at, mark, ask about and save. */
export function MediaViewer(props: MediaViewerProps) {
  const { items, start, autoPlay = false, look, scope, onClose, ask, answer, waiting, annotate } = props;
  // Read only when the viewer is mounted; a later change of start doesn't move it.
  const [index, setIndex] = useState(() => wrap(start, items.length));
  // Holds for the first item alone, since go() turns it off.
  const [playing, setPlaying] = useState(autoPlay);
  const saving = useActing();
  const root = useRef<HTMLDivElement>(null);
  const stage = useRef<HTMLDivElement>(null);
  // Handed to the video through Shown and to useKeys directly, so that a key can play or pause
  // without the playing state being kept here.
  const toggle = useRef<(() => void) | null>(null);
  // Shared by the view and the frame. As a ref it can change during a gesture without a new
  // render.
  const moved = useRef(false);

  // The list must not be empty: item.kind is read just below.
  const item = items[index]!;
  const [loaded, note] = useAddresses(items, index);
  const shown = loaded(item);
  const several = items.length > 1;
  // Videos and pictures that failed can be neither zoomed nor marked.
  const picture = item.kind === "image" && !shown.problem;

  const markup = useMarkup({ item, scope, annotate });
  const { marked, change } = markup;
  const { marks, marking } = marked;

  const room = useSize(stage);
  // Inactive while marking, when drags on the picture draw instead of moving it.
  const view = useView({ stage, room, active: picture && !marking, moved });

  // Strip, wheel, keys and arrows all change the item through here. The early return comes first,
  // so pressing the current thumbnail, or stepping with a single item, leaves zoom and marking as
  // they are. Otherwise view and markup are left before the index changes, while they still belong
  // to the old item.
  const go = (to: number) => {
    const next = wrap(to, items.length);
    if (next === index) return;
    view.begin();
    markup.leave();
    setPlaying(false);
    saving.tell();
    setIndex(next);
  };

  const step = (by: 1 | -1) => go(index + by);

  // The view begins anew on entering and on leaving, as it does when the item changes.
  const toggleMarking = () => {
    view.begin();
    markup.toggle();
  };

  // Undefined for an item that has no save, and the top bar then shows no button for it.
  const save = item.save && (() => saving.act(`save ${item.key}`, item.save!, undefined, "没存成"));
  // A problem with saving comes before one with the marks. Whichever is shown takes the caption's
  // place and is announced as an alert.
  const problem = saving.problem || markup.problem;

  // With marks, the text goes out together with the picture's address; while marking without any,
  // it is an ordinary question about the item. Nothing waits for send here: the field is kept busy
  // by markup.sending.
  const submit = (text: string) => {
    if (marking && marks.length > 0 && annotate && shown.src) void markup.send(text, shown.src);
    else ask?.(text, item);
  };

  useWheel(root, { view, several, onStep: step });
  useKeys(root, { view, several, toggle, marked, change, onStep: step, onClose, toggleMarking });

  /** The ways aside lie on the picture, where they would be in the way of marks. */
  const cramped = room !== undefined && isNarrow(room.width);
  // The index counts from 0, the caption from 1: index 1 of 5 reads "2 / 5".
  const caption = several ? `${item.name} · ${index + 1} / ${items.length}` : item.name;
  // Where nothing can be asked but marks can be sent, the field shows only while marking.
  const asks = ask !== undefined || (marking && annotate !== undefined);
  return (
    <ViewerFrame
      root={root}
      look={look}
      label={several ? `媒体 ${index + 1}/${items.length}` : "媒体预览"}
      moved={moved}
      onClose={onClose}
    >
      <TopBar
        item={item}
        marks={marks.length}
        marking={marking}
        onMark={annotate && picture && shown.src ? toggleMarking : undefined}
        scale={view.state.scale}
        onReset={view.reset}
        onSave={save}
        saving={saving.busy !== ""}
        onClose={onClose}
      />
      <div ref={stage} className={styles.stage} data-ground data-marking={marking || undefined}>
        <Shown
          item={item}
          loaded={shown}
          autoPlay={playing}
          toggle={toggle}
          room={room}
          view={view}
          markup={markup}
          onProblem={() => note(item, { problem: undecoded(item) })}
        />
        {several && !(marking && cramped) && <Around onGo={step} />}
      </div>
      <p
        className={styles.caption}
        data-ground
        role={problem ? "alert" : undefined}
        data-problem={problem || undefined}
      >
        {problem || captionOf(marked, caption)}
      </p>
      {marking && <Tools marked={marked} change={change} />}
      {several && !marking && (
        <Strip
          items={items}
          index={index}
          sources={items.map((one) => loaded(one).src)}
          marked={items.map(markup.waits)}
          onGo={go}
        />
      )}
      {waiting}
      {asks && (
        <div className={styles.ask} data-ground>
          <AskBar
            placeholder={placeholderOf(marked, item.name)}
            answer={answer}
            focus={false}
            value={marked.note}
            onChange={(text) => change((now) => ({ ...now, note: text }))}
            allowEmpty={marking && marks.length > 0}
            busy={markup.sending}
            onSubmit={submit}
          />
        </div>
      )}
    </ViewerFrame>
  );
}
