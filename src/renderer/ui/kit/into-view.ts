import { type RefObject, useEffect } from "react";
import { take } from "./writing.ts";

/** The `ref` of the first field of a form. */
export const firstField = take;

/** The `ref` of what is to be seen as soon as it stands there. */
export const intoView = (element: HTMLElement | null) => element?.scrollIntoView({ block: "nearest" });

const drawnMs = 120;
const markedMs = 1800;

/** Leads to a group of settings as soon as it stands in the area, and marks it for a moment. */
export function useGroupInView(area: RefObject<HTMLElement | null>, id: string | undefined): void {
  useEffect(() => {
    if (id === undefined) return;
    let group: Element | null | undefined;
    // Some groups stand there only once the host has answered.
    const find = setInterval(() => {
      group = area.current?.querySelector(`[data-section="${CSS.escape(id)}"]`);
      if (!group) return;
      clearInterval(find);
      group.scrollIntoView({ block: "center", behavior: "smooth" });
      group.setAttribute("data-focused", "");
    }, drawnMs);
    const end = () => {
      clearInterval(find);
      group?.removeAttribute("data-focused");
    };
    const rest = setTimeout(end, drawnMs + markedMs);
    return () => {
      clearTimeout(rest);
      end();
    };
  }, [area, id]);
}
