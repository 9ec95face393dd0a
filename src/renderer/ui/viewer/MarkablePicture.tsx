/*
 * Puts a picture and its marks together. While marking, presses on the picture go to the sketch,
 * which supplies the mark being drawn; otherwise they go to the view. Edits are handed to change
 * as functions of the current markup, so they don't rest on the one last rendered.
 */
import type { MediaItem } from "../message/visuals.ts";
import { MarkLayer } from "./MarkLayer.tsx";
import * as markup from "./markup.ts";
import { Picture } from "./Picture.tsx";
import { useSketch } from "./useSketch.ts";
import type { View } from "./useView.ts";

interface MarkablePictureProps {
  item: MediaItem;
  src: string;
  view: View;
  marked: markup.Markup;
  change(next: (markup: markup.Markup) => markup.Markup): void;
  onProblem(): void;
}

/** A picture that is looked at, or marked. */
export function MarkablePicture({ item, src, view, marked, change, onProblem }: MarkablePictureProps) {
  // Called even when not marking, since hooks must run on each render; only its handlers are left
  // out then.
  const sketch = useSketch(marked, change);
  // The layer waits for view.size, because notes are placed by the picture's width. open.was
  // decides whether the note counts as fresh: blank text there means yes.
  const { marks, marking, open } = marked;
  return (
    <Picture
      src={src}
      name={item.name}
      size={view.size}
      view={view.state}
      tool={marking ? (marked.pen ? "pen" : "comment") : undefined}
      onSize={view.measure}
      onProblem={onProblem}
      {...(marking ? sketch.on : view.on)}
    >
      {marking && view.size && (
        <MarkLayer
          marks={marks}
          live={sketch.live}
          open={open?.id}
          fresh={!open?.was.trim()}
          size={view.size}
          onOpen={(id) => change((now) => markup.toggleNote(now, id))}
          onChange={(id, text) => change((now) => markup.setNote(now, id, text))}
          onDone={() => change((now) => markup.closeNote(now))}
          onRemove={(id) => change((now) => markup.removeMark(now, id))}
        />
      )}
    </Picture>
  );
}
