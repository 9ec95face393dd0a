import type { CDPSession } from "playwright-core";

export interface Trace {
  name: string;
  ph: string;
  pid: number;
  tid: number;
  /** Processor time in microseconds: it holds on a busy computer too. */
  tdur?: number;
  args?: { name?: string; snapshot?: string; frame_reporter?: { frame_sequence: number; state: string } };
}

/** What the browser notes while `act` runs. */
export async function trace(
  page: CDPSession,
  includedCategories: string[],
  act: () => Promise<unknown>,
): Promise<Trace[]> {
  const events: Trace[] = [];
  const hear = ({ value }: { value: object[] }) => void events.push(...(value as Trace[]));
  page.on("Tracing.dataCollected", hear);
  const traceConfig = { excludedCategories: ["*"], includedCategories };
  await page.send("Tracing.start", { transferMode: "ReportEvents", traceConfig });
  await act();
  const complete = new Promise((done) => page.once("Tracing.tracingComplete", done));
  await page.send("Tracing.end");
  await complete;
  page.off("Tracing.dataCollected", hear);
  return events;
}

/** The most that a page has to do in one go while `act` runs, in milliseconds of its main thread. */
export async function longestTask(page: CDPSession, act: () => Promise<unknown>): Promise<number> {
  const events = await trace(page, ["toplevel", "__metadata"], act);
  const threadOf = ({ pid, tid }: Trace) => `${pid} ${tid}`;
  const isMain = ({ name, args }: Trace) => name === "thread_name" && args?.name === "CrRendererMain";
  const main = new Set(events.filter(isMain).map(threadOf));
  const tasks = events.filter((event) => event.name.endsWith("RunTask") && main.has(threadOf(event)));
  return Math.max(...tasks.map(({ tdur = 0 }) => tdur)) / 1000;
}

/** The share of the frames due that never came to the screen, in percent. */
export function dropped(events: Trace[]): number {
  const frames = new Map<number, boolean>();
  for (const { name, ph, args } of events) {
    const frame = args?.frame_reporter;
    if (name !== "PipelineReporter" || ph !== "b" || !frame) continue;
    if (frame.state === "STATE_NO_UPDATE_DESIRED") continue;
    const shown = frame.state.startsWith("STATE_PRESENTED");
    frames.set(frame.frame_sequence, shown || frames.get(frame.frame_sequence) === true);
  }
  const due = [...frames.values()];
  return (100 * due.filter((shown) => !shown).length) / due.length;
}
