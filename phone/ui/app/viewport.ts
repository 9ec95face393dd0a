import { useSyncExternalStore } from "react";

/** So much of the window a strip above the keys may cover before it counts as a keyboard. */
const strip = 80;
/** The phone lies on its side when so much of the right edge can't be used. */
const sideInset = 44;

/** On a phone on its side the keyboard leaves less than that. */
const slit = 240;

const root = document.documentElement;

/** As wide as what can't be used at the right edge. */
const probe = document.createElement("div");
probe.style.cssText =
  "position:fixed;top:0;left:0;height:1px;width:env(safe-area-inset-right,0px);visibility:hidden;pointer-events:none";

/** What menus keep clear of at the right edge. */
export const railWidth = (): number => probe.offsetWidth;

/** So much around a field is to be seen with it: what it asks, and the button that sends it. */
const around = 56;

/** The keyboard has come up over what the person writes in. */
function showField(): void {
  const field = document.activeElement;
  // The composer stands above the keyboard by itself.
  if (!field?.matches("input, textarea")) return;
  let scroller = field.parentElement;
  while (scroller && !/auto|scroll/.test(getComputedStyle(scroller).overflowY))
    scroller = scroller.parentElement;
  if (!scroller) return;
  const [seen, box] = [scroller.getBoundingClientRect(), field.getBoundingClientRect()];
  if (box.top < seen.top + around || box.bottom > seen.bottom - around)
    field.scrollIntoView({ block: "center" });
}

/** Keeps the page's flags for the device's shape, its pointer and its keyboard. */
export function watchViewport(): void {
  const coarse = matchMedia("(pointer: coarse)");
  const look = () => {
    root.toggleAttribute("data-rail", probe.offsetWidth >= sideInset);
    root.toggleAttribute("data-touch", coarse.matches);
  };
  document.body.append(probe);
  new ResizeObserver(look).observe(probe);
  addEventListener("resize", look);
  coarse.addEventListener("change", look);
  look();

  const view = window.visualViewport;
  if (!view) return;
  let before = 0;
  const measure = () => {
    const covered = Math.max(0, Math.round(innerHeight - view.height - view.offsetTop));
    const keyboard = covered > strip ? covered : 0;
    root.style.setProperty("--keyboard", `${keyboard}px`);
    root.toggleAttribute("data-slit", view.height < slit);
    if (keyboard > 0 && scrollY > 0) scrollTo(0, 0);
    // Once everything on the page has taken its new size.
    if (keyboard > before) requestAnimationFrame(() => requestAnimationFrame(showField));
    before = keyboard;
  };
  view.addEventListener("resize", measure);
  view.addEventListener("scroll", measure);
  measure();
}

const subscribe = (listener: () => void) => {
  const observer = new MutationObserver(listener);
  observer.observe(root, { attributeFilter: ["data-rail"] });
  return () => observer.disconnect();
};

export const useRail = (): boolean => useSyncExternalStore(subscribe, () => root.hasAttribute("data-rail"));
