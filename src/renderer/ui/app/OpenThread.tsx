import type { StoreState } from "../../app/store/state.ts";
import { opened } from "../kit/opened.tsx";

/** The key of the thread that is open beside the selected chat. */
export const openThread = ({ selection, thread, threadAt }: StoreState): string | undefined =>
  threadAt === selection ? thread : undefined;

export const ThreadPane = opened(
  async () => (await import("../threads/ThreadPane.tsx")).ThreadPane,
  "beside",
  true,
);
