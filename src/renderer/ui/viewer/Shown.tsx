/*
 * Decides what the stage holds: a line of text, a video or a picture that can be marked. The
 * address is checked first, so neither of the two players of media is mounted without one.
 */
import type { RefObject } from "react";
import type { Size } from "../kit/size.ts";
import type { MediaItem } from "../message/visuals.ts";
import { MarkablePicture } from "./MarkablePicture.tsx";
import styles from "./MediaViewer.module.css";
import type { Loaded } from "./useAddresses.ts";
import type { useMarkup } from "./useMarkup.ts";
import type { View } from "./useView.ts";
import { ViewerVideo } from "./ViewerVideo.tsx";

interface ShownProps {
  item: MediaItem;
  loaded: Loaded;
  autoPlay: boolean;
  /** Holds a video's own way to play and pause. */
  toggle: RefObject<(() => void) | null>;
  /** The stage's size. */
  room?: Size;
  view: View;
  markup: Pick<ReturnType<typeof useMarkup>, "marked" | "change">;
  onProblem(): void;
}

/** The item on the stage, or what there is to say in its place. */
export function Shown(props: ShownProps) {
  const { item, loaded, autoPlay, toggle, room, view, markup, onProblem } = props;
  const { src, problem } = loaded;
  // A problem wins over an address. A picture that loaded but couldn't be shown has both, as
  // MediaViewer notes the problem afterwards.
  if (problem || !src)
    return (
      <p className={styles.said} role="status">
        {problem || "正在打开…"}
      </p>
    );
  // The key gives each video its own player; without it the next one would take over the state of
  // the last.
  if (item.kind === "video")
    return (
      <ViewerVideo
        key={item.key}
        src={src}
        label={item.name}
        autoPlay={autoPlay}
        toggleRef={toggle}
        box={room}
        onProblem={onProblem}
      />
    );
  // Keyed for the same reason, so a sketch begun on one picture doesn't carry over to the next.
  return (
    <MarkablePicture
      key={item.key}
      item={item}
      src={src}
      view={view}
      marked={markup.marked}
      change={markup.change}
      onProblem={onProblem}
    />
  );
}
