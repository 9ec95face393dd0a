import { idOf } from "../../app/model/session-keys.ts";
import type { StoreState } from "../../app/store/state.ts";
import { opened } from "../kit/opened.tsx";

/** The key of the thread that is open beside the selected chat; one that was closed is no longer listed. */
export const openThread = ({ selection, thread, threads }: StoreState): string | undefined =>
  thread !== undefined && (threads[thread]?.bot ?? idOf(thread)) === selection ? thread : undefined;

export const ThreadPane = opened(
  async () => (await import("../threads/ThreadPane.tsx")).ThreadPane,
  "beside",
);
