import { createContext, type DragEvent, use, useState } from "react";
import { useOps } from "../../store/store.ts";

interface DropPlace {
  /** "pins", "loose" or a group's id. */
  zone: string;
  /** The entry to stand before; without it the last place. */
  before?: string;
}

/** What is dragged through the list, and what lies under it. */
interface Dragging {
  id?: string;
  target?: string;
  /** Makes an entry something to drag. */
  source(id: string, name: string): object;
  /** Makes an element take what is dropped on it. */
  onto(key: string, place: DropPlace): object;
}

const Current = createContext<Dragging | undefined>(undefined);
export const DraggingOf = Current.Provider;

export function useDragged(): Dragging {
  const dragging = use(Current);
  if (!dragging) throw new Error("DraggingOf missing");
  return dragging;
}

export function useDragging(): Dragging {
  const store = useOps();
  const [now, set] = useState<{ id?: string; target?: string }>({});
  return {
    ...now,
    source: (id, name) => ({
      draggable: true,
      onDragStart({ dataTransfer }: DragEvent) {
        dataTransfer.effectAllowed = "move";
        dataTransfer.setData("text/plain", name);
        set({ id });
      },
      onDragEnd: () => set({}),
    }),
    onto: (key, { zone, before }) => ({
      "data-target": (now.target === key && before !== now.id) || undefined,
      onDragOver(event: DragEvent) {
        if (now.id === undefined) return;
        event.preventDefault();
        event.stopPropagation();
        if (now.target !== key) set({ ...now, target: key });
      },
      onDrop(event: DragEvent) {
        if (now.id === undefined) return;
        event.preventDefault();
        event.stopPropagation();
        if (before !== now.id) store.place(now.id, zone, before);
        set({});
      },
    }),
  };
}
