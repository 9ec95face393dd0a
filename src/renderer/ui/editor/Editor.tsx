import { type Ref, useImperativeHandle, useLayoutEffect, useRef } from "react";
import type { MentionTarget } from "../../app/model/draft.ts";
import { Icon } from "../kit/Icon.tsx";
import styles from "./Editor.module.css";
import { createField, type Field, type FieldEvents } from "./field.ts";

export interface EditorProps extends FieldEvents {
  /** The draft that is shown. */
  value(): string;
  /** Tells when the store has another draft. What is typed here stands here already: no key draws anything again. */
  subscribe(listener: () => void, words: true): () => void;
  /** Whom and what the draft can name. */
  targets: readonly MentionTarget[];
  placeholder: string;
  /** The ids of the list of offers that is open, and of its chosen row. */
  offers?: string;
  active?: string;
  ref?: Ref<EditorHandle>;
}

export type EditorHandle = Pick<Field, "focus" | "quote" | "mention" | "settle">;

/** The field that a draft is written in. */
export function Editor(props: EditorProps) {
  const { value, subscribe, targets, placeholder, offers, active, ref, ...events } = props;
  const root = useRef<HTMLDivElement>(null);
  const glyph = useRef<HTMLSpanElement>(null);
  const field = useRef<Field>(undefined);
  const heard = useRef<FieldEvents>(events);
  heard.current = events;

  useLayoutEffect(() => {
    const life = new AbortController();
    field.current = createField(root.current!, glyph.current!.firstChild!, () => heard.current, life.signal);
    return () => life.abort();
  }, []);
  useLayoutEffect(() => {
    const show = () => field.current!.show(value(), targets);
    show();
    return subscribe(show, true);
  }, [value, subscribe, targets]);
  useImperativeHandle(
    ref,
    () => ({
      focus: () => field.current!.focus(),
      quote: (text) => field.current!.quote(text),
      mention: (target) => field.current!.mention(target),
      settle: () => field.current!.settle(),
    }),
    [],
  );

  return (
    <>
      <span ref={glyph} hidden>
        <Icon name="thread" size={13} />
      </span>
      {/* biome-ignore lint/a11y/useSemanticElements: names and quotes are drawn in it */}
      <div
        ref={root}
        className={styles.editor}
        contentEditable
        suppressContentEditableWarning
        role="textbox"
        aria-multiline="true"
        aria-label={placeholder}
        aria-controls={offers}
        aria-activedescendant={active}
        tabIndex={0}
        spellCheck={false}
      />
    </>
  );
}
