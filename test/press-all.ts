import type { Page } from "playwright-core";

interface Found {
  state: "use" | "wait" | "leave" | "away" | "done";
  name: string;
  /** What lies over the place: sheets by their title, all else by what opened it. */
  open: string[];
  /** Whether there is more to use beside it. */
  more?: boolean;
  /** Where to press it; a field has the focus already. */
  spot?: { x: number; y: number };
  /** It leads to another page. */
  away?: boolean;
}

/** Finds the first thing that was not used yet in what lies on top of a place. */
async function find({
  place,
  used,
  last,
  except,
}: Pick<Visit, "place" | "used" | "except"> & { last: string }): Promise<Found> {
  const all = (selector: string, within: ParentNode = document) =>
    [...within.querySelectorAll<HTMLElement>(selector)].filter((one) =>
      one.checkVisibility({ visibilityProperty: true }),
    );
  const nameOf = (one: Element) =>
    `${one.getAttribute("aria-label") ?? one.textContent} ${one.getAttribute("aria-description") ?? ""}`
      .replace(/[\d\s]+/g, " ")
      .trim()
      .slice(0, 24);
  const base = all(place).at(0);
  const layers = "[role=dialog], [role=alertdialog], [role=menu], [role=listbox]:not([role=dialog] *)";
  const over = all(layers).filter(
    (one) => !one.closest("[data-ending-style]") && !(base && one.contains(base)),
  );
  const top = over.at(-1) ?? base;
  const titleOf = (one: HTMLElement) => {
    const named = one === base || !/menu|listbox/.test(one.role ?? "");
    if (named && one.ariaLabel) return nameOf(one);
    if (one !== base) one.dataset.by ??= last;
    return one.dataset.by ?? place;
  };
  const open = over.map(titleOf);
  if (!top) return { state: "away", name: "", open };
  // What it opens is still being fetched.
  if (all("[aria-haspopup][aria-expanded=true]", top).length > 0) return { state: "leave", name: "", open };
  if (all("[class*=shimmer]", top).length > 0) return { state: "wait", name: "", open };

  /** A press would miss what still moves into its place, or goes. */
  const rests = async (one: HTMLElement) => {
    const place = () => JSON.stringify(one.getBoundingClientRect());
    const carried = ({ effect, playState, timeline }: Animation) => {
      const { target } = effect as KeyframeEffect;
      // What moves with a scrolled list never ends.
      return (
        timeline === document.timeline &&
        playState === "running" &&
        effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY &&
        target !== one &&
        target?.contains(one)
      );
    };
    for (let before = ""; place() !== before || document.getAnimations().some(carried); ) {
      before = place();
      await new Promise(requestAnimationFrame);
    }
  };

  const fields =
    "input:not([type=file], [type=checkbox], [aria-hidden=true]), textarea, [contenteditable=true]";
  const things = all(
    `button, [role=switch], [role=combobox], [role=menuitem], [role=option], [role=radio], ${fields}`,
    top,
  ).filter(
    (one) => !one.matches(":disabled, :read-only:is(input, textarea), [data-disabled], [aria-disabled=true]"),
  );
  const named = things.map((one) => {
    const part = one.parentElement?.closest("[aria-label]");
    const whose = part && part !== top && top.contains(part) ? nameOf(part) : "";
    return {
      one,
      name: [titleOf(top), whose, nameOf(one)].filter(Boolean).join(" › "),
    };
  });
  // A search hides things, and other pages have everything of this one gone.
  const order = ({ one }: { one: HTMLElement }) =>
    one.matches("[role=tab], nav button, [aria-label=返回]") ? 2 : one.matches(fields) ? 1 : 0;
  const left = named
    .filter(({ name }) => !used.includes(name) && !except.test(name))
    .sort((a, b) => order(a) - order(b));
  const asks = top.role === "alertdialog";
  // A question that comes again must be answered all the same.
  const next = left[0] ?? (asks ? named.at(-1) : undefined);
  if (next) {
    next.one.scrollIntoView({ block: "center", behavior: "instant" });
    await rests(next.one);
    if (!next.one.isConnected) return { state: "wait", name: "", open }; // it was drawn anew
    const field = next.one.matches(fields);
    if (field) {
      next.one.focus();
      document.execCommand("selectAll");
    }
    const { left: start, right, top: upper, bottom } = next.one.getBoundingClientRect();
    const middle = (from: number, to: number, end: number) => (Math.max(from, 0) + Math.min(to, end)) / 2;
    return {
      state: "use",
      name: next.name,
      ...(!field && { spot: { x: middle(start, right, innerWidth), y: middle(upper, bottom, innerHeight) } }),
      away: order(next) === 2,
      open,
      more: left.length > 1,
    };
  }
  if (over.length > 0) return { state: base ? "leave" : "away", name: "", open };
  const log = all("[role=log]", top).at(0);
  if (!log || log.scrollTop <= 0) return { state: "done", name: "", open };
  log.dispatchEvent(new WheelEvent("wheel", { deltaY: -1 })); // else a list that grows goes back to its end
  log.scrollTop -= log.clientHeight / 2;
  return { state: "use", name: "", open };
}

/** Longer on a busy machine, where whatever the page waits for takes longer, too. */
async function pause(times: number): Promise<void> {
  for (let left = times; left > 0; left--)
    await Promise.all([fetch(location.href), new Promise((done) => setTimeout(done, 50))]);
}

export interface Visit {
  /** The selector of what is visited. */
  place: string;
  /** Opens it, also after something in it has led away. */
  open(): Promise<unknown>;
  /** Leads away, or out of the application. */
  except: RegExp;
  /** What was used before, here or elsewhere. */
  used: string[];
  /** Hears of everything, once it was used. */
  onUsed(name: string): Promise<void> | void;
}

/** Uses everything that a place offers, and all that comes up by it, each thing once. */
export async function pressAll(page: Page, { place, open, except, used, onUsed }: Visit): Promise<void> {
  let last = place;
  let lying: string[] = [];
  const openers = new Map<string, string>();
  const unfinished = new Set<string>();
  /** A layer that closed by a press is opened once more for the rest of it, by all that led there. */
  const openAgain = (layer: string) => {
    const opener = openers.get(layer) ?? "";
    if (!used.includes(opener)) return;
    used.splice(used.indexOf(opener), 1);
    for (const outer of openers.keys())
      if (opener.startsWith(`${outer} › `) && !lying.includes(outer)) openAgain(outer);
  };
  let idle = 0;
  let fresh = true;
  let stuck = false;
  await page.emulateMedia({ reducedMotion: "reduce" });
  await open();
  for (;;) {
    const found = await page.evaluate(find, { place, used, last, except });
    const { state, name, spot, more, away } = found;
    const before = lying;
    lying = found.open;
    for (const layer of lying) if (!before.includes(layer)) openers.set(layer, last);
    for (const layer of before) if (!lying.includes(layer) && unfinished.delete(layer)) openAgain(layer);
    idle = (state === "use" && !away) || state === "wait" ? 0 : idle + 1;
    if (state === "use" && (!away || idle > 2)) {
      idle = 0;
      if (name === "") await page.waitForTimeout(50); // older messages come into sight
      if (name === "") continue;
      used.push(name);
      const layer = lying.at(-1);
      if (layer && more) unfinished.add(layer);
      else if (layer) unfinished.delete(layer);
      fresh = false;
      stuck = false;
      if (except.test(name)) {
        await page.keyboard.press("Escape");
        continue;
      }
      if (spot) await page.mouse.click(spot.x, spot.y);
      else await page.keyboard.insertText("https://a.example/b");
      last = name;
      await page.evaluate(pause, 1); // it may open what is still to be fetched
      await onUsed(name);
    } else if (idle <= 2)
      await page.evaluate(pause, idle === 1 ? 1 : 5); // something may be on its way
    else if (state === "done" && fresh) return;
    else {
      idle = 0;
      if (state === "done") fresh = true; // of an inner page perhaps
      // Some things take the key for themselves.
      if (state === "away" || stuck) await open();
      else await page.keyboard.press("Escape");
      stuck = state === "leave" && !stuck;
    }
  }
}
