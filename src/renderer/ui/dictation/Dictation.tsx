import { useEffect, useMemo, useRef, useSyncExternalStore } from "react";
import type { Host } from "../../../shared/channels.ts";
import { classes } from "../kit/classes.ts";
import { Icon } from "../kit/Icon.tsx";
import styles from "./Dictation.module.css";
import { createDictating, type Dictating, type DictationOptions, type DictationState } from "./dictating.ts";

export type Dictation = DictationState & Omit<Dictating, "get" | "subscribe">;

/** Lets what the person says flow into a field; it ends with its owner. */
export function useDictation(host: Host, options: DictationOptions): Dictation {
  const latest = useRef(options);
  latest.current = options;
  const dictating = useMemo(() => createDictating(host, () => latest.current), [host]);
  const { get, subscribe, ...rest } = dictating;
  useEffect(() => dictating.drop, [dictating]);
  return { ...rest, ...useSyncExternalStore(subscribe, get) };
}

interface DictateButtonProps {
  dictation: Dictation;
  className?: string;
}

export function DictateButton({ dictation: { on, press, toggle }, className }: DictateButtonProps) {
  return (
    <button
      type="button"
      className={classes(styles.button, className)}
      aria-label={on ? undefined : "听写"}
      title={on ? "结束听写" : "点一下开始听写，或者按住说话"}
      data-on={on || undefined}
      onPointerDown={({ button }) => button === 0 && press.down()}
      onPointerUp={press.up}
      onPointerLeave={press.leave}
      onPointerCancel={press.leave}
      // The pointer's own clicks have a count.
      onClick={({ detail }) => detail === 0 && toggle()}
    >
      <Icon name="mic" />
    </button>
  );
}

/** Says that the person is being listened to, and how loud they are. */
export function DictateBar({ dictation: { on, asking, held, level } }: { dictation: Dictation }) {
  if (!on) return null;
  return (
    <div className={styles.bar}>
      <i className={styles.dot} />
      <span role="status">
        {asking
          ? `等你在系统弹窗里允许 Halvex Bot 用${asking}…`
          : `正在听…${held ? "松开就停" : "再点一下麦克风结束"}`}
      </span>
      <Meter level={level} />
    </div>
  );
}

const weights = [0.5, 0.8, 1, 0.7, 0.45];

function Meter({ level }: Pick<Dictation, "level">) {
  const meter = useRef<HTMLSpanElement>(null);
  useEffect(() => {
    const bars = Array.from(meter.current!.children) as HTMLElement[];
    const show = () => {
      for (const [index, bar] of bars.entries()) {
        const height = Math.min(1, Math.max(0.15, level.get() * weights[index]! * 1.4));
        bar.style.transform = `scaleY(${height})`;
      }
    };
    show();
    return level.subscribe(show);
  }, [level]);
  return (
    <span ref={meter} className={styles.meter} aria-hidden="true">
      {weights.map((weight) => (
        <i key={weight} />
      ))}
    </span>
  );
}
