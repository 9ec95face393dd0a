import {
  type DragEndEvent,
  type DragOverEvent,
  type DragStartEvent,
  type Over,
  PointerSensor,
  useSensor,
  useSensors,
} from "@dnd-kit/core";
import { useMemo, useState } from "react";
import type { Store } from "../../app/store/ops.ts";
import type { Arrangement } from "./arrange.ts";
import { aimFrom, botOf, landing, sectionOf } from "./drag.ts";

interface Drag {
  id: string;
  /** The zone that it began in. */
  origin: string;
  /** The zone under the pointer. */
  over?: string;
  /** The pins with an entry among them that was none. */
  staging?: readonly string[];
}

const zoneOf = (over: Over | null): string | undefined => over?.data.current?.zone;
const entryOf = (over: Over | null): string | undefined => {
  const id = over && botOf(over.id);
  return id === over?.id ? undefined : (id ?? undefined);
};

/** The drag that is under way, and what the drag kit is to do with the pointer. */
export function useDragging(store: Store, { pins, sections }: Arrangement, onStart: () => void) {
  const [drag, setDrag] = useState<Drag>();
  const sensors = useSensors(useSensor(PointerSensor, { activationConstraint: { distance: 5 } }));
  const home = drag?.staging ? "pins" : drag?.origin;
  const collisionDetection = useMemo(() => aimFrom(home), [home]);

  const listOf = (zone: string): readonly string[] =>
    zone === "pins"
      ? pins
      : (sections.find(({ id }) => id === sectionOf(zone))?.members.map(({ id }) => id) ?? []);

  return {
    drag,
    handlers: {
      sensors,
      collisionDetection,

      onDragStart({ active }: DragStartEvent) {
        onStart();
        setDrag({ id: botOf(active.id), origin: active.data.current?.zone });
      },

      onDragOver({ over }: DragOverEvent) {
        const zone = zoneOf(over);
        setDrag((now) => {
          if (!now) return now;
          if (now.origin === "pins" || zone !== "pins") return { ...now, over: zone, staging: undefined };
          const onto = pins.indexOf(entryOf(over) ?? "");
          const staging = now.staging ?? pins.toSpliced(onto < 0 ? pins.length : onto, 0, now.id);
          return { ...now, over: zone, staging };
        });
      },

      onDragEnd({ over }: DragEndEvent) {
        setDrag(undefined);
        const zone = zoneOf(over);
        if (!drag || zone === undefined) return;
        const { id, origin, staging } = drag;
        const to = landing({ id, origin, zone, onto: entryOf(over), staging, list: listOf(origin) });
        if (to) store.place(id, sectionOf(to.zone), to.before);
      },

      onDragCancel: () => setDrag(undefined),
    },
  };
}
