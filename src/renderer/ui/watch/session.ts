import type { Host } from "../../../shared/channels.ts";
import type { Clock } from "../../../shared/clock.ts";
import type { BrowserParams, BrowserReply } from "../../../shared/methods/settings.ts";
import { type Fields, record } from "../../../shared/read.ts";
import type { WatchEvent } from "../../../shared/records.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { isSecretField } from "../../../shared/secret-field.ts";
import { missedLink, wentUnheard } from "../../../shared/unheard.ts";
import { oneLine } from "../../../shared/visible.ts";
import { fromBase64 } from "../../app/model/attachments.ts";
import { whenWritten } from "../kit/pauses.ts";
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
import { asUnsent, hasWords, type LeadingKey, placed, wantsPlace, wayOf, withKey } from "./unsent.ts";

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
  /** What stands in the bar, to be typed on the page, with the keys and presses among it that have not arrived. */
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
  /** Gives the browser back, once all that was written has got there. */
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

interface Place {
  site: string;
  page: string;
}

interface Told extends Place {
  draft: string;
  at: number;
}

const untold: Told = { draft: "", at: Number.NEGATIVE_INFINITY, site: "", page: "" };

const fallbackSize: Size = { width: 1280, height: 800 };
const patience = 15_000;
const probeEvery = 5000;
const settles = 500;
const pause = 600;

const cannot = "现在填不进去，写的先留在这里。能操作了再按一次回车";
const brokeOff = "刚才断了一下，这里的不一定填进去了。看一眼画面，没错就再按一次回车";
const unplaced = "刚才点的没送到。先点一下这些字要填的地方";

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
  /** What has not arrived yet. */
  let pending: (Done & { hidden: boolean })[] = [];
  let failures = 0;
  let cancelMarks = () => {};
  let cancelProbe = () => {};
  /** Where the person began to write what stands in the bar. */
  let meant: Place | undefined;
  /** Something has failed since: whoever writes without looking would go on in the wrong field. */
  let unsure = false;
  /** What stood in the bar when the person was last told that it waits. */
  let told: Told = untold;
  /** The person took the browser over here, or used it here. */
  let used = false;
  let taking: Promise<void> | undefined;
  /** Counts how often the browser was taken and given back: what was asked before may be answered after. */
  let turns = 0;
  let closed = false;

  function set(change: Partial<WatchState>): void {
    const before = state;
    state = { ...state, ...change };
    const comesBack = before.phase !== "live" && state.phase === "live";
    if (comesBack && state.problem === cannot) state.problem = "";
    if (before.control === "mine" && state.control !== "mine" && state.draft) doubt();
    if (before.frame !== state.frame && before.frame) URL.revokeObjectURL(before.frame);
    if (comesBack) void probe();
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
    (state.hidden && state.draft !== "") ||
    (marks.all.some(isSecretField) && !isOpenField(point && hit(marks.all, point.x, point.y)));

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

  function doubt(): void {
    unsure = true;
    told = { draft: state.draft, at: clock.now(), ...here() };
  }

  /** What has not arrived goes back into the bar, before what was written there since. */
  function takeBack(): void {
    const unsent = asUnsent(pending);
    const hidden = pending.some((one) => one.hidden);
    pending = [];
    whenWritten(() => {
      if (!unsent && !state.draft) return;
      set({ draft: unsent + state.draft, hidden: state.hidden || hidden });
      doubt();
    });
  }

  /** Answers whether it arrived. What was done after something that failed is not sent. */
  function input(done: Done, what: object): Promise<boolean> {
    used = true;
    keepSecret(done);
    const before = { steps: state.steps, url: lesson.url };
    const known = failures;
    const from = here();
    const { hidden } = state;
    pending.push({ ...done, hidden });
    note(done);
    set({});
    const sent = inputs.then(async () => {
      if (known !== failures) return false;
      const body = { inputs: [what], ...(tab && { targetId: tab }) };
      const moved = done.kind === "type" && hasMoved(from, hidden);
      let why = "";
      const { error } = moved
        ? { error: astray(from) }
        : await request("POST", "/operator/input", body, { operatorInput: true }).catch((error: unknown) => {
            if (done.kind === "type") why = wentUnheard(error) ? brokeOff : missedLink(error) ? cannot : "";
            return { error: messageOf(error) };
          });
      if (typeof error !== "string") {
        pending.shift();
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
      set({ problem: moved ? error : why || plainReason(error) });
      takeBack();
      await look();
      if (state.control === "other") set({ problem: "" }); // the screen says so
      return false;
    });
    inputs = sent;
    return sent;
  }

  async function take(): Promise<void> {
    used = true;
    set({ problem: "", control: "working" });
    try {
      const control = holder(await request("POST", "/control"));
      turns++;
      set({ control, problem: control === "mine" ? "" : "没接管成功，稍后再试" });
    } catch (error) {
      set({ control: "off", problem: plainReason(error) });
    }
  }

  async function release(): Promise<void> {
    set({ control: "working" });
    await inputs;
    const answer = await request("DELETE", "/control").catch(() => ({}));
    turns++;
    set({ control: holder(answer) });
  }

  async function press(key: PageKey): Promise<void> {
    await input({ kind: "key", detail: key, share: true }, { kind: "press", key });
  }

  async function type(text: string): Promise<boolean> {
    if (!text) return true;
    if (state.control !== "mine") return false;
    const share = openField && !looksSecret(text);
    return input({ kind: "type", detail: text, share }, { kind: "insertText", text });
  }

  function here(): Place {
    const { url } = state.page;
    return { site: hostOf(url), page: url.replace(/[?#].*/s, "") };
  }

  /** A page may bring up another one while somebody types a password for this. */
  const hasMoved = (from: Place, hidden: boolean) =>
    from.site !== "" && (from.site !== here().site || (hidden && from.page !== here().page));

  const astray = (from: Place) => {
    const { site } = here();
    const changed = site === from.site ? "页面换了" : `页面换成 ${site || "别的"} 了`;
    return `${changed}，刚才写的还没填进去。要填在这里就再按一次回车`;
  };

  /** Why what stands in the bar has to wait there; empty where it has not. */
  function whyWaits(): string {
    const { draft, phase, control } = state;
    // Where the picture stands still nobody sees what a key does.
    if (control !== "mine" || phase === "opening" || phase === "ended") return cannot;
    if (hasWords(draft) && wantsPlace(draft)) return unplaced;
    // A key that is still held, or a double click, says nothing, and neither does whoever writes on.
    if (draft === told.draft && clock.now() - told.at > pause && !hasMoved(told, state.hidden)) return "";
    if (draft && meant && hasMoved(meant, state.hidden)) return astray(meant);
    return unsure ? brokeOff : "";
  }

  /** Types what stands in the bar, and presses the key. What can't be done now waits there in its order. */
  async function lead(key?: LeadingKey): Promise<void> {
    if (!key && !state.draft) return;
    const problem = whyWaits();
    if (problem) {
      if (key) leaveField();
      const draft = key ? withKey(state.draft, key) : state.draft;
      set({ draft, problem, hidden: mayHide() });
      return doubt();
    }
    const { parts, rest } = wayOf(state.draft, key);
    set({ draft: rest });
    for (const part of parts)
      if ("text" in part) void type(part.text);
      else {
        leaveField();
        void press(part.key);
      }
    set({ hidden: mayHide() });
    if (rest) doubt();
    else {
      unsure = false;
      told = untold;
    }
    await inputs;
  }

  return {
    snapshot: () => state,
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    request,
    type,
    enter: () => lead(),
    async give() {
      void lead();
      await release();
    },
    write(draft) {
      if (!state.draft) meant = here();
      if (!draft) unsure = false;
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
      // Another window of this computer may hold it.
      if (state.control === "mine" && used) await release();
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
      if (!wantsPlace(state.draft)) void lead();
      if (!state.draft || wantsPlace(state.draft)) {
        unsure = false;
        meant = here();
        set({ draft: placed(state.draft) });
      }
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
      if (key === "Tab" || key === "Enter") await lead(key);
      else if (state.control === "mine") await press(key);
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
