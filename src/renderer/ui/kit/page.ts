import { createContext, use, useSyncExternalStore } from "react";
import type { Host } from "../../../shared/channels.ts";
import { isOwner } from "../../../shared/link.ts";
import type { LinkState } from "../../../shared/records.ts";
import type { SentItem } from "../../app/model/attachments.ts";
import type { Bot } from "../../app/model/bots.ts";
import type { UserLine } from "../../app/model/lines.ts";
import type { PreviewSource } from "../../app/model/preview.ts";

/** Something of the page that changes; it stays the same object or value until it does. */
interface Source<T> {
  get(): T;
  /** Answers the function that ends the subscription. */
  subscribe(listener: () => void): () => void;
}

/** The emojis that the person likes to react with. */
export interface FavoriteEmojis extends Source<unknown> {
  /** Those at hand in the quick bar. */
  bar(): string[];
  pinned(): string[];
  recent(): string[];
  togglePin(emoji: string): void;
}

/** The tiny pictures that stand in for a picture until it has loaded. */
interface ThumbStore {
  thumbOf(id: string): string | undefined;
  keepThumb(id: string, picture: HTMLImageElement): void;
}

/**
 * What messages, cards, the editor and other parts need of the page that shows them. Every page has one, made once
 * from its own store, so these parts know no store.
 */
export interface PageAccess {
  readonly host: Host;
  readonly link: Source<LinkState>;
  /** Bots and rooms. */
  readonly bots: Source<readonly Bot[]>;
  readonly emojis: FavoriteEmojis;
  /** What this device remembers of the files that the person sent; `get` tells only that something changed. */
  readonly sent: Source<unknown> & { of(chat: string, line: UserLine): SentItem[] | undefined };
  readonly thumbs: ThumbStore;
  /** Follows a "halvexbot:" link, and tells whether it led anywhere. */
  follow(link: string): boolean;
  /** Opens the preview of a file or table in the chat on the screen, where there is a place for it. */
  preview?(source: PreviewSource): void;
  /** Tells in the chat on the screen what failed after the person had left the place where they asked for it. */
  tell?(problem: string): TakesBack | undefined;
}

/** Takes away what was told, where it still stands. */
type TakesBack = () => void;

const Current = createContext<PageAccess | undefined>(undefined);

/** Around all that a page shows: `<PageOf value={…}>`. */
export const PageOf = Current.Provider;

/** Never draws again by itself. */
export function usePage(): PageAccess {
  const page = use(Current);
  if (!page) throw new Error("PageOf missing");
  return page;
}

/** Tells what failed once the place where it was asked for is gone. */
export const useTeller = (): PageAccess["tell"] => use(Current)?.tell;

const noThumbs: ThumbStore = { thumbOf: () => undefined, keepThumb: () => {} };

export const useThumbs = (): ThumbStore => use(Current)?.thumbs ?? noThumbs;

/** Draws again only when what `select` takes of it changes. */
export function useSource<T>(source: Source<T>): T;
export function useSource<T, S>(source: Source<T>, select: (value: T) => S): S;
export function useSource(source: Source<unknown>, select = (value: unknown): unknown => value): unknown {
  return useSyncExternalStore(source.subscribe, () => select(source.get()));
}

/** Whether the gateway can be asked. */
export const useReady = (): boolean => useSource(usePage().link, ({ phase }) => phase === "ready");

/** Whether this is somebody else's cloud computer: its owner decides about Bots, the vault and purchases. */
export const useMember = (): boolean => !useSource(usePage().link, isOwner);

/** A phone has no shell beside the page: nothing there speaks, records or takes pictures of the screen. */
export const usePhone = (): boolean => usePage().host.kind === "mobile";

/** A Bot or a room by its id. */
export const useBot = (id: string): Bot | undefined =>
  useSource(usePage().bots, (bots) => bots.find((bot) => bot.id === id));
