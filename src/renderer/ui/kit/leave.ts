/**
 * A ref for a layer that its caller simply stops drawing: the element fades out where it stood, out of reach and
 * without its roles, so that nobody takes it for an open one.
 */
export const leaving =
  (ms: number) =>
  (element: HTMLElement | null): (() => void) | undefined => {
    if (!element) return undefined;
    return () =>
      queueMicrotask(() => {
        if (element.isConnected || matchMedia("(prefers-reduced-motion: reduce)").matches) return;
        for (const live of element.querySelectorAll("iframe, video, audio")) live.remove();
        for (const named of element.querySelectorAll("[role]")) named.removeAttribute("role");
        element.inert = true;
        element.dataset.leaving = "";
        document.body.append(element);
        // In its new place it would come in once more while it fades.
        for (const motion of element.getAnimations({ subtree: true }))
          if (motion.effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY) motion.finish();
        const fade = element.animate({ opacity: 0 }, { duration: ms, fill: "forwards" });
        fade.finished.finally(() => element.remove());
      });
  };

/** It is no longer there, or only as something that fades. */
export const isGone = (element: Element): boolean =>
  !element.isConnected || element.closest("[data-leaving]") !== null;
