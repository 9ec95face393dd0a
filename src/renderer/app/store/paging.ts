import type { ChatLine } from "../model/lines.ts";
import type { History, Past } from "./concerns.ts";
import type { Core } from "./core.ts";

export const pageSize = 200;
/** Whoever looks for something far back reads on in longer strides. */
const strideSize = 600;
/** Paging back goes on until it brings something to read. */
const pagesAtOnce = 5;
/** A chat on the screen may have nothing but work in so many strides. */
const mostStrides = 100;

export const readable = ({ role }: ChatLine): boolean => role !== "steps";

const firstReadable = (lines: readonly ChatLine[] = []): string | undefined => lines.find(readable)?.id;

interface Search {
  /** Of the pages to come, each in messages. */
  sizes: readonly number[];
  enough(lines: readonly ChatLine[]): boolean;
  signal?: AbortSignal;
}

interface Paged {
  /** In messages. */
  added: number;
  /** A page could not be read. */
  failed: boolean;
}

interface Paging extends Pick<History, "hasEarlier" | "loadEarlier" | "findEarlier"> {
  /** Behind long work there are words: nobody looks at an empty chat. */
  reachWords(id: string): void;
}

/** Reads what was said before the lines that a chat, a room or a thread has. */
export function createPaging(core: Core, pastOf: (id: string) => Past): Paging {
  /** What is being paged back: whoever asks meanwhile gets what comes of it. */
  const paging = new Map<string, Promise<Paged>>();

  /** Pages back until the lines will do; they come on the screen all at once. */
  async function pageBack(id: string, { sizes, enough, signal }: Search): Promise<Paged> {
    const past = pastOf(id);
    let added = 0;
    let failed = false;
    for (const limit of sizes) {
      if (!past.hasEarlier(id) || signal?.aborted) break;
      const came = await past.readEarlier(id, limit);
      failed = came === undefined;
      added += came ?? 0;
      if (failed || enough(past.lines(id))) break;
    }
    if (added > 0) past.show(id);
    return { added, failed };
  }

  function reachWords(id: string): void {
    const { selection, lines } = core.snapshot();
    if (selection !== id || paging.has(id) || firstReadable(lines[id]) !== undefined) return;
    const enough = (all: readonly ChatLine[]) => firstReadable(all) !== undefined;
    startPaging(id, { sizes: Array(mostStrides).fill(strideSize), enough });
  }

  function startPaging(id: string, search: Search): Promise<Paged> {
    const going = pageBack(id, search).finally(() => paging.delete(id));
    paging.set(id, going);
    return going;
  }

  return {
    reachWords,

    hasEarlier: (id) => pastOf(id).hasEarlier(id),

    async loadEarlier(id) {
      const top = firstReadable(pastOf(id).shown(id));
      const enough = (lines: readonly ChatLine[]) => firstReadable(lines) !== top;
      const sizes = Array(pagesAtOnce).fill(pageSize);
      const { added } = await (paging.get(id) ?? startPaging(id, { sizes, enough }));
      return added;
    },

    async findEarlier(id, find, { strides, signal }) {
      while (paging.has(id)) await paging.get(id);
      let found = find(pastOf(id).shown(id));
      const enough = (lines: readonly ChatLine[]) => {
        found = find(lines);
        return found !== undefined;
      };
      const sizes = [pageSize, ...Array(strides).fill(strideSize)];
      if (found !== undefined) return found;
      const { failed } = await startPaging(id, { sizes, enough, signal });
      if (failed) throw new Error("前面的对话没读到，再试一次");
      return found;
    },
  };
}
