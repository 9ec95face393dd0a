const places = ["bot-row", "bot-tile", "rail-item", "who", "mention", "shape"]
  .map((name) => `.${name}`)
  .join();
const marks = ["--look-x", "--look-y", "--tilt"];

let following: HTMLElement | undefined;

/** Ends the current follow. */
function release(): void {
  following?.removeAttribute("data-follow");
  for (const mark of marks) following?.style.removeProperty(mark);
  following = undefined;
}

type Spot = Pick<DOMRect, "left" | "top" | "width" | "height">;

/** Where a figure's eyes look, in cells, and how far it leans, in degrees. */
export function gaze(box: Spot, x: number, y: number, brand = false): { x: number; y: number; tilt: number } {
  const dx = x - (box.left + box.width / 2);
  const dy = y - (box.top + box.height / 2);
  const reach = Math.max(6, 0.35 * box.width);
  const step = (distance: number) => (Math.abs(distance) > reach ? Math.sign(distance) : 0);
  return {
    x: step(dx),
    // The brand figure's scarf leaves no room to look down.
    y: brand ? Math.min(0, step(dy)) : step(dy),
    tilt: Math.min(9, Math.max(-9, dx / 14)),
  };
}

function follow({ target, clientX, clientY }: PointerEvent): void {
  const place = target instanceof Element ? target.closest(places) : null;
  const avatar = place?.querySelector<HTMLElement>(".avatar:not([data-busy])") ?? undefined;
  if (avatar !== following) release();
  if (!avatar) return;
  following = avatar;
  const box = avatar.getBoundingClientRect();
  const look = gaze(box, clientX, clientY, avatar.dataset.shape === "halvex");
  avatar.dataset.follow = "";
  avatar.style.setProperty("--look-x", `${look.x}px`);
  avatar.style.setProperty("--look-y", `${look.y}px`);
  avatar.style.setProperty("--tilt", `${look.tilt.toFixed(1)}deg`);
}

/** The figure under the pointer looks at it; once per page. */
export function installFollow(): void {
  if (matchMedia("(prefers-reduced-motion: reduce)").matches || !matchMedia("(pointer: fine)").matches)
    return;
  let last: PointerEvent | undefined;
  const update = () => {
    const event = last;
    last = undefined;
    if (event) follow(event);
  };
  addEventListener(
    "pointermove",
    (event) => {
      if (!last) requestAnimationFrame(update);
      last = event;
    },
    { passive: true },
  );
  const leave = () => {
    last = undefined;
    release();
  };
  document.documentElement.addEventListener("pointerleave", leave);
  addEventListener("blur", leave);
}
