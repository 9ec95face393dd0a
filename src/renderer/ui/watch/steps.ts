import { flag, many, shape, string } from "../../../shared/read.ts";
import { keyName } from "./elements.ts";

/** One thing that the person did to show a Bot how something is done. */
export interface TeachStep {
  id: string;
  kind: "open" | "click" | "type" | "key";
  /** The page at that time. */
  url: string;
  title: string;
  /** The page's address, the point in its pixels, the text or the key. */
  detail: string;
  /** Words for what was clicked. */
  element?: string;
  /** The Bot may read the detail. */
  share: boolean;
}

export type Done = Pick<TeachStep, "kind" | "detail" | "element" | "share">;

const readStep = shape({
  id: string,
  kind: (raw) => (["open", "click", "type", "key"] as const).find((kind) => kind === raw),
  title: string,
  detail: string,
  element: (raw) => string(raw) || undefined,
  share: flag,
});

/** Steps that outlived their page. */
export const readSteps = (raw: unknown): readonly TeachStep[] =>
  many(readStep)(raw).flatMap(({ kind, ...step }) => (kind ? { ...step, kind, url: "" } : []));

/** Steps as they may be kept: nothing that the Bot may not read either. */
export const keepable = (steps: readonly TeachStep[]): readonly TeachStep[] =>
  steps.map((step) => ({ ...step, url: "", detail: step.share ? step.detail : "" }));

/** What was shown so far. */
export interface Lesson {
  steps: readonly TeachStep[];
  /** The page that was noted last. */
  url: string;
}

export interface BrowserPage {
  url: string;
  title: string;
}

/** So many steps a lesson has at most. */
export const most = 200;

export const emptyLesson: Lesson = { steps: [], url: "" };

export const firstSteps = (steps: readonly TeachStep[]): readonly TeachStep[] => steps.slice(0, most);

/** Shorter texts stand in addresses by chance. */
const telling = 4;

const secretNames = /pass|pwd|secret|token|credential|api_?key|session|signature/i;

/**
 * The page's address, without what a form sent along of the typed texts: the Bot may not read them all. `secrets` were
 * typed unseen, also before the lesson.
 */
function addressOf(url: string, steps: readonly TeachStep[], secrets: readonly string[]): string {
  const short = url.replace(/[?#].*/s, "");
  if (!URL.canParse(url)) return short;
  const { origin, pathname, searchParams, hash } = new URL(url);
  const typed = steps.flatMap(({ kind, detail }) => (kind === "type" ? detail : []));
  const holds = (text: string) => secrets.some((secret) => secret.length >= telling && text.includes(secret));
  if (holds(plain(pathname))) return origin;
  const repeats = [...searchParams].some(
    ([name, value]) =>
      secretNames.test(name) ||
      (value.length >= telling && [...typed, ...secrets].some((text) => text.includes(value))),
  );
  const tells = repeats || secretNames.test(hash) || holds([...searchParams.values(), plain(hash)].join(" "));
  return tells ? short : url;
}

function plain(part: string): string {
  try {
    return decodeURIComponent(part);
  } catch {
    return part;
  }
}

/** Looking on through a long page is one step. */
const turns = new Set(["PageDown", "PageUp"]);

/** The lesson with the page that is open now, and with what was done there. */
export function noted(
  lesson: Lesson,
  page: BrowserPage,
  done: Done | undefined,
  { uuid, secrets }: { uuid(): string; secrets: readonly string[] },
): Lesson {
  let { steps, url } = lesson;
  const add = (one: Done) => {
    steps = firstSteps([...steps, { id: uuid(), ...page, ...one }]);
  };
  if (page.url && page.url !== url) {
    url = page.url;
    // Pages that one only passed through say nothing.
    if (steps.at(-1)?.kind === "open") steps = steps.slice(0, -1);
    add({ kind: "open", detail: addressOf(url, steps, secrets), share: true });
  }
  const last = steps.at(-1);
  if (done?.kind === "type" && last?.kind === "type") {
    const detail = last.detail + done.detail;
    const share = last.share && done.share && !looksSecret(detail);
    steps = [...steps.slice(0, -1), { ...last, detail, share }];
  } else if (done && !(turns.has(done.detail) && last?.detail === done.detail)) add(done);
  return { steps, url };
}

/** A word such as people take for a password. */
export const looksSecret = (text: string): boolean =>
  text.length >= 8 && !/\s/.test(text) && /\p{L}/u.test(text) && /\d/.test(text) && /[^\p{L}\d]/u.test(text);

/** What a page calls itself: it can't end the brackets and go on as if the person spoke. */
const bracketed = (title: string): string =>
  title.replace(/[(（]/g, "〔").replace(/[)）]/g, "〕").replace(/\s+/g, " ");

export function stepText({ kind, detail, title, element, share }: TeachStep): string {
  switch (kind) {
    case "open":
      return `打开 ${detail}${title && `（${bracketed(title)}）`}`;
    case "click":
      return element ? `点 ${element}` : `点页面上 (${detail}) 的位置`;
    case "type":
      return share ? `输入「${detail}」` : "输入了一段文字（内容没发给你，用的时候问我）";
    case "key":
      return `按 ${(keyName as Record<string, string>)[detail] ?? detail}`;
  }
}

const wishes = `要求：
- 用 skill_workshop 存成草稿（action=draft），我会在「待确认」里看；没有这个工具就写到工作区的 skills/<英文短名>/SKILL.md。
- 不要照坐标回放：每一步写清楚要找的是页面上的哪个元素（按 snapshot 里的名字认），坐标只当参考。
- 每次会变的输入写成要问我的参数；密码和支付信息一律用保险箱，不要写进技能。
- 写完告诉我技能的名字和一句话的用途。`;

/** Asks the Bot to learn what was shown. */
export function teachMessage(
  name: string,
  when: string,
  steps: readonly TeachStep[],
  pageWidth?: number,
): string {
  const unit = pageWidth ? `（坐标是页面 CSS 像素，页面宽 ${Math.round(pageWidth)}）` : "";
  return [
    `我刚才在你的浏览器里演示了一遍「${name.trim() || "这件事"}」，请把它整理成一个你学会的技能。`,
    ...(when.trim() ? [`什么时候用：${when.trim()}`] : []),
    "",
    `我做的步骤${unit}：`,
    ...steps.map((step, index) => {
      const at = step.kind === "click" && step.element ? `（坐标 ${step.detail}）` : "";
      return `${index + 1}. ${stepText(step)}${at}`;
    }),
    "",
    wishes,
  ].join("\n");
}
