import { useLayoutEffect, useRef } from "react";
import { noteMove } from "../cards/settled.ts";
import { useView, type View } from "./view.ts";

/** One element that stands in the latest of its places, with all that was typed into it. */
interface Stand {
  readonly element: HTMLElement;
  readonly places: HTMLElement[];
}

const stands = new WeakMap<View, Stand>();

/**
 * A press is for what stands under the pointer: while that is over the cards, the list goes along when what is above them
 * grows.
 */
function holdStill(element: HTMLElement): void {
  let end = () => {};
  element.addEventListener("pointerenter", () => {
    end();
    const list = element.closest("[role=log]");
    if (!list?.firstElementChild) return;
    let top = element.getBoundingClientRect().top;
    const note = () => {
      top = element.getBoundingClientRect().top;
    };
    /** A card whose code is still on its way is to be seen whole once that is here. */
    const comes = () => element.querySelector("[data-coming]") !== null;
    let coming = comes();
    const growth = new ResizeObserver(() => {
      const moved = element.getBoundingClientRect().top - top;
      if (moved !== 0 && !coming) list.scrollTop += moved;
      coming = comes();
      note();
    });
    growth.observe(list.firstElementChild);
    list.addEventListener("scroll", note);
    end = () => {
      growth.disconnect();
      list.removeEventListener("scroll", note);
    };
  });
  element.addEventListener("pointerleave", () => end());
}

function standOf(view: View): Stand {
  const known = stands.get(view);
  if (known) return known;
  const made = { element: document.createElement("div"), places: [] };
  stands.set(view, made);
  holdStill(made.element);
  return made;
}

/** What holds the cards of the chat that wait for the person: at the end of its list, or above what lies over that. */
export const useCards = (): HTMLElement => standOf(useView()).element;

/** A place for them, as long as it is there. */
export function useCardsPlace() {
  const stand = standOf(useView());
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const { element, places } = stand;
    const own = place.current!;
    places.push(own);
    own.append(element);
    noteMove();
    return () => {
      places.splice(places.indexOf(own), 1);
      places.at(-1)?.append(element);
      noteMove();
    };
  }, [stand]);
  return place;
}
