/*
 * Draws a listbox whose chosen row is decided by the parent: moving the mouse over a row reports
 * its index through onPick, a click reports it through onTake, and the new choice comes back as
 * picked. The list keeps no state of its own.
 */
import { type ReactNode, useLayoutEffect, useRef } from "react";
import styles from "./Options.module.css";

export interface Option {
  key: string;
  /** 18 wide and high. */
  face: ReactNode;
  name: string;
  state?: { text: string; warns: boolean };
  note: string;
}

export interface OptionsProps {
  /**
   * Each row's id is this one with its index behind it, so the field can name the chosen row while
   * it keeps the focus.
   */
  id: string;
  label: string;
  options: readonly Option[];
  picked: number;
  onPick(index: number): void;
  onTake(index: number): void;
}

/** A list above the field that is being written in; the focus stays there. */
export function Options({ id, label, options, picked, onPick, onTake }: OptionsProps) {
  const list = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    // "nearest" moves nothing when the row is already in view; an index without a row is passed
    // over.
    list.current?.children[picked]?.scrollIntoView({ block: "nearest" });
  }, [picked]);
  return (
    <div className={styles.options} role="listbox" id={id} aria-label={label} ref={list}>
      {options.map(({ key, face, name, state, note }, index) => (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the field has the focus and hears the keys
        <div
          key={key}
          id={`${id}${index}`}
          className={styles.option}
          role="option"
          tabIndex={-1}
          aria-selected={index === picked}
          onMouseMove={() => onPick(index)}
          onClick={() => onTake(index)}
        >
          <span className={styles.face}>{face}</span>
          <span className={styles.name}>{name}</span>
          {state && (
            <span className={styles.state} data-warns={state.warns || undefined}>
              {state.text}
            </span>
          )}
          <span className={styles.note}>{note}</span>
        </div>
      ))}
    </div>
  );
}
