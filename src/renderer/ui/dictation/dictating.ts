import type { Host } from "../../../shared/channels.ts";
import type { DictationEvent } from "../../../shared/records.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { createSignal, type Signal } from "../../app/surroundings/surroundings.ts";
import { whenPaused } from "../kit/pauses.ts";
import { createHeard } from "./heard.ts";

export interface DictationOptions {
  /** A dictation begins. */
  begin?(): void;
  /** What stands in the field now. */
  base(): string;
  write(text: string): void;
  done?(): void;
  fail(message: string): void;
}

export interface DictationState {
  on: boolean;
  /** What the system is asking the person to allow. */
  asking: string;
  /** The button is held down to talk. */
  held: boolean;
}

/** Lets what the person says flow into one field. */
export interface Dictating {
  get(): DictationState;
  subscribe: Signal["subscribe"];
  /** How loud it is, told apart from the rest: it changes many times a second. */
  level: { get(): number; subscribe: Signal["subscribe"] };
  toggle(): void;
  /** Ends it; the last words still come. */
  stop(): void;
  /** Writes at once what was heard until now. */
  settle(): void;
  /**
   * For a text that is being sent: ends it, and answers all that was said with the last words, which come a moment later.
   * Nothing where nobody is listening.
   */
  finish(): Promise<string> | undefined;
  /** Ends it, and wants no more words. */
  drop(): void;
  /** A tap begins or ends, and whoever holds the button down talks until they let go. */
  press: { down(): void; up(): void; leave(): void };
}

interface Run {
  /** Missing until the shell has answered. */
  id?: string;
  stopped?: true;
  dropped?: true;
  /** The text that is being sent: it stands in the field no more. */
  sent?: string;
  /** Nothing more is heard. */
  end(): void;
}

const holdMs = 350;
/** So long a text that is being sent waits for its last words. */
const lastWordsMs = 1000;
const idle: DictationState = { on: false, asking: "", held: false };
const denied = new Set<string | undefined>(["MIC_DENIED", "SPEECH_DENIED"]);
const allowIt = "。在「系统设置 › 隐私与安全性」的「麦克风」和「语音识别」里打开 Halvex Bot";

export function createDictating(
  host: Pick<Host, "dictate" | "stopDictate" | "onDictate">,
  options: () => DictationOptions,
): Dictating {
  const changed = createSignal();
  const louder = createSignal();
  let state = idle;
  let level = 0;
  let run: Run | undefined;
  /** Writes what was heard: while they type themselves it would stand in the midst of a word. */
  let due: (() => void) | undefined;
  /** The pointer is down, and has neither held on nor left. */
  let tapping = false;
  let holding: ReturnType<typeof setTimeout> | undefined;

  function set(change: Partial<DictationState>): void {
    state = { ...state, ...change };
    changed.tell();
  }

  function setLevel(value: number): void {
    level = value;
    louder.tell();
  }

  async function start(): Promise<void> {
    due?.();
    options().begin?.();
    let words = "";
    const heard = createHeard(options().base());
    const write = () => {
      if (due === write) due = undefined;
      if (mine.dropped) return;
      if (mine.sent === undefined) options().write(heard(words, options().base()));
      else mine.sent = heard(words, mine.sent);
    };
    const mine: Run = {
      end: host.onDictate((event) => {
        const { id, type, text = "" } = event;
        if (id !== mine.id) return;
        if (type === "partial" || text) {
          words = text;
          if (mine.sent !== undefined) write();
          else if (!due) {
            due = write;
            whenPaused(() => due === write && write());
          }
        }
        if (mine === run) hear(event);
        else if (type === "final" || type === "error") mine.end();
      }),
    };
    run = mine;
    try {
      mine.id = await host.dictate("zh-CN");
      if (mine.stopped) silence(mine);
      else set({ on: true });
    } catch (error) {
      if (mine !== run) return mine.end();
      end();
      options().fail(messageOf(error));
    }
  }

  function hear({ type, value = 0, what, code, message = "" }: DictationEvent): void {
    if (type === "level") setLevel(value);
    else if (type === "asking") set({ asking: what === "speech" ? "语音识别" : "麦克风" });
    else if (type === "ready") set({ asking: "" });
    else if (type === "final" || type === "error") {
      end();
      if (type === "error") options().fail(denied.has(code) ? message + allowIt : message);
      options().done?.();
    }
  }

  function end(): void {
    run?.end();
    run = undefined;
    setLevel(0);
    set(idle);
  }

  /** Before the shell has answered, this waits for the id. */
  function silence(one: Run): void {
    one.stopped = true;
    if (one.id !== undefined) host.stopDictate(one.id).catch(() => run === one && end());
  }

  const stop = () => run && silence(run);
  const toggle = () => (run ? silence(run) : void start());

  function letGo(): void {
    clearTimeout(holding);
    tapping = false;
    if (!state.held) return;
    set({ held: false });
    stop();
  }

  return {
    get: () => state,
    subscribe: changed.subscribe,
    level: { get: () => level, subscribe: louder.subscribe },
    toggle,
    stop,
    settle: () => due?.(),
    finish() {
      clearTimeout(holding);
      due?.();
      const mine = run;
      if (!mine) return undefined;
      mine.sent = options().base();
      const { end: deafen } = mine;
      const said = new Promise<string>((done) => {
        mine.end = () => {
          deafen();
          done(mine.sent!);
        };
      });
      run = undefined;
      setLevel(0);
      set(idle);
      silence(mine);
      setTimeout(mine.end, lastWordsMs);
      return said;
    },
    drop() {
      clearTimeout(holding);
      if (!run) return;
      run.dropped = true;
      silence(run);
      end();
    },
    press: {
      down() {
        tapping = true;
        if (run) return;
        holding = setTimeout(() => {
          tapping = false;
          set({ held: true });
          void start();
        }, holdMs);
      },
      up() {
        const tapped = tapping;
        letGo();
        if (tapped) toggle();
      },
      leave: letGo,
    },
  };
}
