import type { Host } from "../../../shared/channels.ts";
import type { Clock } from "../../../shared/clock.ts";
import type { BrowserParams, BrowserReply } from "../../../shared/methods/settings.ts";
import { type Fields, record } from "../../../shared/read.ts";
import type { WatchEvent } from "../../../shared/records.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { isSecretField } from "../../../shared/secret-field.ts";
import { oneLine } from "../../../shared/visible.ts";
import { fromBase64 } from "../../app/model/attachments.ts";
import type { Size } from "../kit/size.ts";
import { hostOf } from "../message/markdown/links.ts";
import { type Annotation, describe, hit, isOpenField, type PageKey, readAnnotations } from "./elements.ts";
import { plainReason } from "./reasons.ts";
import {
  type BrowserPage,
  type Done,
  emptyLesson,
  firstSteps,
  type Lesson,
  looksSecret,
  noted,
  type TeachStep,
} from "./steps.ts";

export interface WatchState {
  phase: "idle" | "opening" | "live" | "ended";
  /** Why the view has ended. */
  reason: string;
  /** The address of the latest picture; the one before is gone. */
  frame?: string;
  page: BrowserPage;
  /** The page's own size, in its pixels. */
  css?: Size;
  /** Who steers the browser; nobody means the Bot itself. */
  control: "off" | "mine" | "other" | "working";
  /** How long the last question took, in milliseconds. */
  latency?: number;
  /** What is typed may go into a field for a password: nobody may read it from the screen. */
  hidden: boolean;
  /** What stands in the bar, to be typed on the page. */
  draft: string;
  /** What went wrong with the last thing that the person tried. */
  problem: string;
  recording: boolean;
  steps: readonly TeachStep[];
}

export interface WatchSession {
  snapshot(): WatchState;
  subscribe(listener: () => void): () => void;
  open(): Promise<void>;
  /** Gives the browser back where the person holds it, then looks away. */
  close(): Promise<void>;
  take(): Promise<void>;
  give(): Promise<void>;
  write(draft: string): void;
  /** Types what stands in the bar, where it comes back if it could not arrive. */
  enter(): Promise<void>;
  /** At a point of the page, from 0 to 1. */
  click(fx: number, fy: number): Promise<void>;
  /** Answers whether the text arrived. */
  type(text: string): Promise<boolean>;
  press(key: PageKey): Promise<void>;
  /** Asks the gateway's browser service. */
  request(method: Verb, path: Path, body?: object, query?: object): Promise<Answer>;
  startRecording(): void;
  stopRecording(): void;
  resumeRecording(): void;
  setSteps(change: (steps: readonly TeachStep[]) => readonly TeachStep[]): void;
  /** Listens to nothing any more. */
  end(): void;
}

type Verb = BrowserParams["method"];
type Path = BrowserParams["path"];
type Answer = Fields<BrowserReply>;

export interface WatchTools {
  host: Pick<Host, "call" | "watch" | "onWatch">;
  clock: Clock;
  uuid(): string;
}

const fallbackSize: Size = { width: 1280, height: 800 };
const patience = 15_000;
const probeEvery = 5000;
const settles = 500;
const pause = 600;

const first: WatchState = {
  phase: "idle",
  reason: "",
  page: { url: "", title: "" },
  control: "off",
  hidden: false,
  draft: "",
  problem: "",
  recording: false,
  steps: [],
};

/** Whose look the shell serves: a late goodbye must not end the next one. */
let looking: object | undefined;

/** One look at a Bot's browser, with the means to steer it and to note what the person shows there. */
export function createWatchSession(tools: WatchTools): WatchSession {
  const { host, clock, uuid } = tools;
  let state = first;
  const listeners = new Set<() => void>();
  let lesson: Lesson = emptyLesson;
  /** The browser's name for the tab that is shown. */
  let tab: string | undefined;
  let marks: { url: string; all: Annotation[] } = { url: "", all: [] };
  /** What is typed goes into a field that anybody may read of. */
  let openField = false;
  /** Where the page was clicked last, as long as what is typed goes there. */
  let point: { x: number; y: number } | undefined;
  /** What was typed since the view opened and nobody may read: an address may repeat it long after. */
  let secrets: readonly string[] = [];
  /** The text that is being typed, with whether it may be read. */
  let typing: { text: string; open: boolean } | undefined;
  /** What the person does arrives in its order: a password typed early must not land in the field before. */
  let inputs: Promise<unknown> = Promise.resolve();
  let failures = 0;
  let cancelMarks = () => {};
  let cancelProbe = () => {};
  /** The site on whose page the person began to write what stands in the bar. */
  let meant = "";
  /** When a press was last refused because of that. */
  let refused = Number.NEGATIVE_INFINITY;
  let taking: Promise<void> | undefined;
  /** Counts how often the browser was taken and given back: what was asked before may be answered after. */
  let turns = 0;
  let closed = false;

  function set(change: Partial<WatchState>): void {
    const before = state;
    state = { ...state, ...change };
    // It was for the page as the person held it.
    if (before.control === "mine" && state.control !== "mine") state.draft = "";
    if (before.frame !== state.frame && before.frame) URL.revokeObjectURL(before.frame);
    if (before.phase !== "live" && state.phase === "live") void probe();
    if (state.phase !== "live") cancelProbe();
    const moved = before.page.url !== state.page.url || before.control !== state.control;
    if (moved && state.page.url && state.control === "mine") {
      if (before.page.url !== state.page.url) leaveField();
      note();
      mark();
    }
    for (const listener of [...listeners]) listener();
  }

  /** The picture of a new page comes before its title. */
  function titled(url: string, title: string): readonly TeachStep[] {
    const { steps, recording } = state;
    const opened = recording ? steps.findLast(({ kind }) => kind === "open") : undefined;
    if (opened?.url !== url || opened.title === title) return steps;
    return steps.map((step) => (step === opened ? { ...step, title } : step));
  }

  const stopListening = host.onWatch((event: WatchEvent) => {
    if (event.type === "phase")
      return set({ phase: event.phase, reason: event.reason ? plainReason(event.reason) : "" });
    const { url = state.page.url } = event;
    if (event.type === "meta") {
      tab = event.targetId ?? tab;
      const title = event.title === undefined ? state.page.title : oneLine(event.title);
      return set({ page: { url, title }, steps: titled(url, title) });
    }
    const { cssWidth: width, cssHeight: height } = event;
    set({
      phase: "live",
      frame: URL.createObjectURL(new Blob([fromBase64(event.jpeg)], { type: "image/jpeg" })),
      ...(url !== state.page.url && { page: { ...state.page, url } }),
      ...(width && height && { css: { width, height } }),
    });
  });

  async function request(method: Verb, path: Path, body?: object, query?: object): Promise<Answer> {
    const asked = { method, path, timeoutMs: patience, ...(body && { body }), ...(query && { query }) };
    const answer = record(await host.call("browser.request", asked as BrowserParams));
    return answer.body === undefined ? answer : record(answer.body);
  }

  const holder = ({ byYou, controlled }: Answer) =>
    byYou === true ? "mine" : controlled === true ? "other" : "off";

  /** Who steers by an answer; what is known stays where the browser changes hands, or has since it was asked. */
  const steers = (answer: Answer | undefined, turn: number) =>
    answer && turn === turns && state.control !== "working" ? holder(answer) : state.control;

  async function look(): Promise<void> {
    const turn = turns;
    const answer = await request("GET", "/control").catch(() => undefined);
    if (answer) set({ control: steers(answer, turn) });
  }

  async function probe(): Promise<void> {
    let going = true;
    cancelProbe();
    cancelProbe = () => {
      going = false;
    };
    const began = clock.now();
    const turn = turns;
    const answer = await request("GET", "/control").catch(() => undefined);
    if (!going) return;
    const control = steers(answer, turn);
    // It was the connection that failed, and it is back.
    const problem = answer && state.latency === undefined ? "" : state.problem;
    set({ control, problem, latency: answer && Math.round(clock.now() - began) });
    if (going) cancelProbe = clock.after(probeEvery, () => void probe());
  }

  function leaveField(): void {
    openField = false;
    point = undefined;
  }

  /** On a page with a field for secrets only one that is known to be no such field shows what is typed. */
  const mayHide = () =>
    marks.all.some(isSecretField) && !isOpenField(point && hit(marks.all, point.x, point.y));

  /** Learns what stands where on the page, once it is still. */
  function mark(): void {
    cancelMarks();
    cancelMarks = clock.after(settles, async () => {
      const body = { labels: true, type: "jpeg", ...(tab && { targetId: tab }) };
      const answer = await request("POST", "/screenshot", body).catch(() => undefined);
      if (!answer) return;
      marks = { url: state.page.url, all: readAnnotations(answer.annotations) };
      // The page may have changed under the click.
      openField &&= point !== undefined && isOpenField(hit(marks.all, point.x, point.y));
      set({ hidden: mayHide() });
    });
  }

  function note(done?: Done): void {
    if (!state.recording) return;
    lesson = noted({ ...lesson, steps: state.steps }, state.page, done, { uuid, secrets });
    state = { ...state, steps: lesson.steps };
  }

  function keepSecret({ kind, detail, share }: Done): void {
    const { text = "", open = true } = typing ?? {};
    if (kind === "type") typing = { text: text + detail, open: open && share };
    else if (detail === "Backspace") typing = { text: text.slice(0, -1), open };
    else typing = undefined;
    if (!typing?.text || (typing.open && !looksSecret(typing.text))) return;
    secrets = [...secrets.filter((one) => one !== text), typing.text];
  }

  /** Answers whether it arrived. What was done after something that failed is not sent. */
  function input(done: Done, what: object): Promise<boolean> {
    keepSecret(done);
    const before = { steps: state.steps, url: lesson.url };
    const known = failures;
    note(done);
    set({});
    const sent = inputs.then(async () => {
      if (known !== failures) return false;
      const body = { inputs: [what], ...(tab && { targetId: tab }) };
      const { error } = await request("POST", "/operator/input", body, { operatorInput: true }).catch(
        (error: unknown) => ({ error: messageOf(error) }),
      );
      if (typeof error !== "string") {
        set({ problem: "" });
        mark();
        return true;
      }
      failures++;
      if (state.recording) {
        lesson = before;
        state = { ...state, steps: before.steps };
        note();
      }
      set({ problem: plainReason(error) });
      await look();
      if (state.control === "other") set({ problem: "" }); // the screen says so
      return false;
    });
    inputs = sent;
    return sent;
  }

  async function take(): Promise<void> {
    set({ problem: "", control: "working" });
    try {
      const control = holder(await request("POST", "/control"));
      turns++;
      set({ control, problem: control === "mine" ? "" : "没接管成功，稍后再试" });
    } catch (error) {
      set({ control: "off", problem: plainReason(error) });
    }
  }

  async function give(): Promise<void> {
    set({ control: "working" });
    await inputs;
    const answer = await request("DELETE", "/control").catch(() => ({}));
    turns++;
    set({ control: holder(answer) });
  }

  async function type(text: string): Promise<boolean> {
    if (!text) return true;
    if (state.control !== "mine") return false;
    const share = openField && !looksSecret(text);
    return input({ kind: "type", detail: text, share }, { kind: "insertText", text });
  }

  /** A page may bring up another site's while somebody types a password for this one. */
  function isAstray(): boolean {
    const site = hostOf(state.page.url);
    if (!state.draft || !meant) return false;
    // A key that is still held, or a double click, says nothing of the other page.
    if (site === meant && clock.now() - refused > pause) return false;
    meant = site;
    refused = clock.now();
    set({ problem: `页面换成 ${site || "别的"} 了，刚才写的还没填进去。要填在这里就再按一次` });
    return true;
  }

  async function enter(): Promise<void> {
    const { draft } = state;
    if (!draft || isAstray()) return;
    set({ draft: "" });
    if (!(await type(draft)) && state.control === "mine") set({ draft: draft + state.draft });
  }

  return {
    snapshot: () => state,
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    request,
    give,
    type,
    enter,
    write(draft) {
      if (!state.draft) meant = hostOf(state.page.url);
      set({ draft });
    },

    async open() {
      if (closed) return;
      looking = tools;
      set({ frame: undefined, problem: "" });
      await host.watch(true);
      await look();
    },

    async close() {
      closed = true;
      await taking;
      if (state.control === "mine") await give();
      if (looking === tools) {
        looking = undefined;
        await host.watch(false).catch(() => {});
      }
      set({ phase: "idle", recording: false });
    },

    take() {
      taking ??= take().finally(() => {
        taking = undefined;
      });
      return taking;
    },

    async click(fx, fy) {
      if (state.control !== "mine") return;
      // It was typed for the field that they leave.
      void enter();
      const { width, height } = state.css ?? fallbackSize;
      const [x, y] = [Math.round(fx * width), Math.round(fy * height)];
      const known = !marks.url || marks.url === state.page.url;
      const element = known ? hit(marks.all, x, y) : undefined;
      point = { x, y };
      openField = isOpenField(element);
      set({ hidden: mayHide() });
      const words = element && describe(element);
      await input(
        { kind: "click", detail: `${x}, ${y}`, share: true, ...(words && { element: words }) },
        { kind: "clickCoords", x, y },
      );
    },

    async press(key) {
      if (state.control !== "mine") return;
      if (key === "Tab" || key === "Enter") {
        if (isAstray()) return;
        void enter();
        leaveField();
        set({ hidden: mayHide() });
      }
      await input({ kind: "key", detail: key, share: true }, { kind: "press", key });
    },

    startRecording() {
      lesson = emptyLesson;
      state = { ...state, steps: [], recording: true };
      note();
      set({});
    },
    stopRecording: () => set({ recording: false }),
    resumeRecording: () => set({ recording: true }),
    setSteps: (change) => set({ steps: firstSteps(change(state.steps)) }),

    end() {
      stopListening();
      cancelMarks();
      cancelProbe();
      set({ phase: "idle", frame: undefined });
      listeners.clear();
    },
  };
}
