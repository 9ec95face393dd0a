import type { Branches, Concern, Threads } from "./ops.ts";

// Concerns that are still to come; until then their operations do nothing.

const absent =
  <T extends object>(names: Record<keyof T, 0>, some: Partial<T> = {}): Concern<T> =>
  () =>
    ({ ...Object.fromEntries(Object.keys(names).map((name) => [name, async () => {}])), ...some }) as T;

export const createThreads = absent<Threads>({
  loadThreads: 0,
  soonThreads: 0,
  previewThread: 0,
  openThread: 0,
  loadThread: 0,
  nudgeThread: 0,
  watchThread: 0,
  threadEvent: 0,
  sendThread: 0,
  replyInThread: 0,
  stopThread: 0,
  closeThread: 0,
});

export const createBranches = absent<Branches>(
  {
    cut: 0,
    rewrite: 0,
    cancelRewrite: 0,
    regenerate: 0,
    branches: 0,
    switchBranch: 0,
    fresh: 0,
    stop: 0,
    talkDays: 0,
    transcript: 0,
    seed: 0,
    takeSeeds: 0,
  },
  { takeSeeds: () => [] },
);
