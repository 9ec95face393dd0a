import { type MouseEvent, type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { createPortal } from "react-dom";
import type { Look } from "../../app/model/looks.ts";
import { useCovered } from "../kit/covered.ts";
import { useFocusBack } from "../kit/layers.ts";
import { useSize } from "../kit/size.ts";
import { toneStyle } from "../message/tone.ts";
import type { MediaItem } from "../message/visuals.ts";
import { AskBar } from "../preview/AskBar.tsx";
import { MarkablePicture } from "./MarkablePicture.tsx";
import styles from "./MediaViewer.module.css";
import * as markup from "./markup.ts";
import { Strip } from "./Strip.tsx";
import { Around, Tools, TopBar } from "./Tools.tsx";
import { undecoded, useAddresses } from "./useAddresses.ts";
import { useKeys } from "./useKeys.ts";
import { useMarkedSending } from "./useMarkedSending.ts";
import { useSideEdge } from "./useSideEdge.ts";
import { useView } from "./useView.ts";
import { useWheel } from "./useWheel.ts";
import { ViewerVideo } from "./ViewerVideo.tsx";
import { captionOf, placeholderOf } from "./viewer-texts.ts";
import { isNarrow, wrap } from "./zoom.ts";

/** The original with the marks drawn into it, as PNG. */
export type MarkedPicture = File;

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
  const { items, start, autoPlay = false, look, scope = "", onClose, ask, answer, waiting, annotate } = props;
  const [index, setIndex] = useState(() => wrap(start, items.length));
  const [playing, setPlaying] = useState(autoPlay);
  const [saving, setSaving] = useState(false);
  const [problem, setProblem] = useState("");
  const root = useRef<HTMLDivElement>(null);
  const stage = useRef<HTMLDivElement>(null);
  const toggle = useRef<(() => void) | null>(null);
  const moved = useRef(false);

  const item = items[index]!;
  const [loaded, note] = useAddresses(items, index);
  const { src, problem: unshown } = loaded(item);
  const several = items.length > 1;
  const picture = item.kind === "image" && !unshown;

  const keyOf = ({ key }: MediaItem) => `${scope}|${key}`;
  const shown = keyOf(item);
  const [marked, change] = useState(() => markup.begin(shown));
  const { marks, marking } = marked;
  useLayoutEffect(() => markup.keepDraft(shown, marked), [shown, marked]);

  const room = useSize(stage);
  const view = useView({ stage, room, active: picture && !marking, moved });
  const edge = useSideEdge();
  useFocusBack();
  useCovered(behind);
  useLayoutEffect(() => root.current?.focus({ preventScroll: true }), []);

  const go = (to: number) => {
    const next = wrap(to, items.length);
    if (next === index) return;
    view.begin();
    change((now) => markup.begin(keyOf(items[next]!), now));
    setPlaying(false);
    setProblem("");
    setIndex(next);
  };

  const [sending, sendMarked] = useMarkedSending({
    item,
    shown,
    marks,
    change,
    annotate,
    onProblem: setProblem,
  });

  const toggleMarking = () => {
    view.begin();
    change((now) => (now.marking ? markup.leaveMarking(now) : markup.enterMarking(now, shown)));
  };

  const save = async () => {
    if (saving || !item.save) return;
    setSaving(true);
    setProblem("");
    await item.save().catch(() => setProblem("没存成"));
    setSaving(false);
  };

  const submit = (text: string) => {
    if (marking && marks.length > 0 && annotate && src) void sendMarked(text, src);
    else ask?.(text, item);
  };

  useWheel(root, { view, several, onStep: (step) => go(index + step) });
  useKeys(root, {
    view,
    several,
    toggle,
    marked,
    change,
    onStep: (step) => go(index + step),
    onClose,
    toggleMarking,
  });

  const closeOnGround = (event: MouseEvent) => {
    const ground = event.target instanceof HTMLElement && event.target.dataset.ground !== undefined;
    if (ground && !event.altKey && !moved.current) onClose();
  };

  /** The ways aside lie on the picture, where they would be in the way of marks. */
  const cramped = room !== undefined && isNarrow(room.width);
  const caption = several ? `${item.name} · ${index + 1} / ${items.length}` : item.name;
  const asks = ask !== undefined || (marking && annotate !== undefined);
  return createPortal(
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape does the same
    <div
      ref={root}
      className={styles.viewer}
      style={{ ...toneStyle(look), left: edge }}
      role="dialog"
      aria-modal="true"
      aria-label={several ? `媒体 ${index + 1}/${items.length}` : "媒体预览"}
      tabIndex={-1}
      data-ground
      onPointerDownCapture={() => {
        moved.current = false;
      }}
      onClick={closeOnGround}
      onContextMenu={(event) => {
        if (!(event.target as Element).closest("img, video, a, input, textarea")) event.preventDefault();
      }}
    >
      <TopBar
        item={item}
        marks={marks.length}
        marking={marking}
        onMark={annotate && picture && src ? toggleMarking : undefined}
        scale={view.state.scale}
        onReset={view.reset}
        onSave={item.save && save}
        saving={saving}
        onClose={onClose}
      />
      <div ref={stage} className={styles.stage} data-ground data-marking={marking || undefined}>
        {unshown || !src ? (
          <p className={styles.said} role="status">
            {unshown || "正在打开…"}
          </p>
        ) : item.kind === "video" ? (
          <ViewerVideo
            key={item.key}
            src={src}
            label={item.name}
            autoPlay={playing}
            toggleRef={toggle}
            box={room}
            onProblem={() => note(item, { problem: undecoded(item) })}
          />
        ) : (
          <MarkablePicture
            key={item.key}
            item={item}
            src={src}
            view={view}
            marked={marked}
            change={change}
            onProblem={() => note(item, { problem: undecoded(item) })}
          />
        )}
        {several && !(marking && cramped) && <Around onGo={(step) => go(index + step)} />}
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
          marked={items.map((one, at) =>
            at === index ? marks.length > 0 : Boolean(markup.draftOf(keyOf(one))),
          )}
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
            busy={sending}
            onSubmit={submit}
          />
        </div>
      )}
    </div>,
    document.body,
  );
}

/** The list beside the viewer stays in use. */
function behind(): Iterable<Element> {
  const list = document.querySelector("[data-list]");
  const all = list?.parentElement?.children ?? document.querySelectorAll("#root");
  return [...all].filter((element) => element !== list);
}
