import { createContext, use, useSyncExternalStore } from "react";
import { saidNow } from "../../app/model/answers.ts";
import type { Asset, BotLine, ChatLine, UserLine } from "../../app/model/lines.ts";
import type { Entry } from "../../app/model/listings.ts";
import type { PreviewSource } from "../../app/model/preview.ts";
import type { OnPanel } from "../../app/panel.ts";
import type { Store } from "../../app/store/ops.ts";
import { createSignal } from "../../app/surroundings/surroundings.ts";
import { begin } from "../entry/begin.ts";
import type { Removal } from "../message/Removed.tsx";
import type { Journey } from "./finding/journey.ts";
import type { Over } from "./over/over.ts";

/** What the screen shows of a chat beyond the conversation itself. */
export interface ViewState {
  /** A finished sentence about what went wrong; empty without one. */
  problem: string;
  /** The ids of the chosen lines, as long as lines are being chosen. */
  selection?: readonly string[];
  /** What was taken off the screen just now. */
  removed?: Removal;
  /** Words are being looked for in the chat; another object each time that somebody asks for it. */
  finding?: object;
  /** On the way back to a line that is not loaded yet. */
  journey?: Journey;
  over?: Over;
  /** A listing card's own page; `from` is what led there. */
  page?: { line: string; entry: Entry; from?: Entry };
  /** The viewer of a line's pictures and videos, from one of them on. */
  media?: { line: UserLine | BotLine; at: Asset | number; autoPlay: boolean };
  file?: PreviewSource;
}

export interface ShowOptions {
  /** Glides there. */
  smooth?: boolean;
  /** The way to the end leads back here first. */
  back?: boolean;
  /** The line does not stand out. */
  quiet?: boolean;
  /** What of the line is to be seen, where not all of it can be. */
  part?(line: HTMLElement): Range | undefined;
}

/** What the list does for others; there while it is on the screen. */
interface ListHandle {
  /** The reader is at its end, and stays there. */
  readonly following: boolean;
  /** Goes to the end, and follows it. */
  follow(): void;
  /** Moves on by a screenful, down or up. */
  turn(down: boolean): void;
  /** Brings a line into view, and answers its element. */
  show(line: string, how?: ShowOptions): HTMLElement | undefined;
}

/** One chat on the screen. Whoever goes to another chat gets a new one, so nothing is carried along. */
export interface View {
  /** Tells one visit to a chat from the next. */
  readonly visit: number;
  readonly chat: string;
  readonly room: boolean;
  /** In a window of its own, which shows no other chat. */
  readonly solo: boolean;
  readonly store: Store;
  readonly onPanel: OnPanel;
  list?: ListHandle;
  /** Begins to record a meeting; there on a Mac. */
  record?(): void;
  get(): ViewState;
  set(change: Partial<ViewState>): void;
  subscribe(listener: () => void): () => void;
  /** Sends as the person, in a room to the member that asked; answers whether it gets through. */
  send(text: string, asked?: ChatLine): Promise<boolean>;
  /** Goes to another chat; from a window of its own, to a further one. */
  openChat(id: string): void;
  /** Adds to what the person is writing. */
  addToDraft(text: string): void;
}

let visits = 0;

export function createView(about: Pick<View, "chat" | "room" | "solo" | "store" | "onPanel">): View {
  const { chat, solo, store } = about;
  const signal = createSignal();
  let state: ViewState = { problem: "" };
  const set = (change: Partial<ViewState>) => {
    state = { ...state, ...change };
    signal.tell();
  };
  return {
    ...about,
    visit: ++visits,
    get: () => state,
    set,
    subscribe: signal.subscribe,
    openChat(id) {
      if (solo) store.host.popOut(id).catch(() => set({ problem: "没开成，再试一次。" }));
      else store.select(id);
    },
    send(text, asked) {
      const to = asked && "speaker" in asked ? asked.speaker : undefined;
      const words = saidNow(text, asked, store.snapshot().lines[chat] ?? []);
      return store.answer(chat, words, { ...(to !== undefined && { to }), answers: asked?.id });
    },
    addToDraft: (text) => begin(store, chat, text),
  };
}

const Current = createContext<View | undefined>(undefined);

/** Around all that belongs to one chat on the screen. */
export const ViewOf = Current.Provider;

export function useView(): View {
  const view = use(Current);
  if (!view) throw new Error("no chat on the screen");
  return view;
}

/** Draws again only when that part of the view changes. */
export function useViewState<K extends keyof ViewState>(name: K): ViewState[K] {
  const view = useView();
  return useSyncExternalStore(view.subscribe, () => view.get()[name]);
}
