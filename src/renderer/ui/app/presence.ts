/*
 * Reports the chat that is being looked at, and repeats it on a beat while the link is ready.
 * `follow` starts and stops the beat as link and selection change, the page's events feed `touch`,
 * `look` and `leave`, and reports pass through `send`. `told` holds what was last sent, and `stop`
 * is set exactly while the beat runs.
 */
import type { Store } from "../../app/store/ops.ts";
import { presenceDevice } from "../../app/surroundings/device.ts";

const every = 20_000;
const idleAfter = 120_000;
const touches = ["pointermove", "pointerdown", "keydown", "wheel"] as const;

/** Tells the gateway which chat the person is looking at, until the answer is called. */
export function reportPresence(store: Store, page: EventTarget = window): () => void {
  const { host, clock, view } = store;
  const device = presenceDevice(store);
  let chat: string | undefined;
  let touched = clock.now();
  let told = "";
  let stop: (() => void) | undefined;

  const send = (chat: string) => {
    told = chat;
    host.call("halvex.presence.report", { device, chat, viewing: chat !== "" }).catch(() => {});
  };
  const tell = () => {
    // Looking takes a recent touch, focus and visibility together; at exactly 120 seconds the
    // person counts as idle.
    const looking = clock.now() - touched < idleAfter && view.focused() && view.visible();
    const now = (looking && chat) || "";
    // That nobody looks is sent once: with `told` already empty, further beats stay silent.
    if (now !== "" || told !== "") send(now);
  };
  const beat = () => {
    stop = clock.after(every, beat);
    tell();
  };
  // Touches come in floods, so they mostly just note the time; one that ends a long pause is told
  // without waiting for the beat.
  const touch = () => {
    const back = clock.now() - touched > idleAfter;
    touched = clock.now();
    if (back && stop) tell();
  };
  const look = () => stop && tell();

  /** The chat that was on screen is left before the next one is told. */
  const leave = () => {
    stop?.();
    stop = undefined;
    if (told !== "") send("");
  };
  const follow = () => {
    const { link, selection } = store.snapshot();
    const ready = link.phase === "ready";
    // Other changes in the store end here, or they would restart the beat and count as a touch.
    if (ready === (stop !== undefined) && selection === chat) return;
    leave();
    chat = selection;
    touched = clock.now();
    if (ready) beat();
  };

  const heard: [readonly string[], () => void][] = [
    [touches, touch],
    [["focus", "blur", "visibilitychange"], look],
    [["pagehide"], leave],
  ];
  for (const [names, hear] of heard) {
    // Capturing hears events even if an element stops them on their way up; removal must pass the
    // same capture flag to find the listener.
    for (const name of names) page.addEventListener(name, hear, { passive: true, capture: true });
  }
  const unsubscribe = store.subscribe(follow);
  follow();
  return () => {
    // Unsubscribing comes first, since `follow` would take a ready link without a beat as a reason
    // to start again.
    unsubscribe();
    leave();
    for (const [names, hear] of heard) {
      for (const name of names) page.removeEventListener(name, hear, { capture: true });
    }
  };
}
