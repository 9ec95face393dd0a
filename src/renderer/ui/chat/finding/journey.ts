import type { View } from "../view.ts";

/** A way back through a chat, page by page. */
export interface Journey {
  /** Where it leads, in words. */
  to: string;
  leave(): void;
}

const failed = "没翻到";

/** Shows that a search through earlier pages is on its way; nothing comes of one that was left, or that failed. */
export async function travel<T>(
  view: View,
  to: string,
  search: (signal: AbortSignal) => Promise<T>,
): Promise<T | undefined> {
  view.get().journey?.leave();
  if (view.get().problem.startsWith(failed)) view.set({ problem: "" });
  const ending = new AbortController();
  const journey: Journey = {
    to,
    leave() {
      ending.abort();
      if (view.get().journey === journey) view.set({ journey: undefined });
    },
  };
  view.set({ journey });
  const left = new Promise<undefined>((done) =>
    ending.signal.addEventListener("abort", () => done(undefined)),
  );
  try {
    return await Promise.race([search(ending.signal), left]);
  } catch {
    view.set({ problem: `${failed}${to}，再试一次。` });
    return undefined;
  } finally {
    journey.leave();
  }
}
