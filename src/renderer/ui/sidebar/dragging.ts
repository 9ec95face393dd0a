import {
  type Collision,
  type CollisionDetection,
  type DragEndEvent,
  type DragOverEvent,
  type DragStartEvent,
  MeasuringStrategy,
  type Modifier,
  type Over,
  PointerSensor,
  useSensor,
  useSensors,
} from "@dnd-kit/core";
import { getEventCoordinates } from "@dnd-kit/utilities";
import { useMemo, useRef, useState } from "react";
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
  /** Keeps what is carried in its place under the pointer. */
  carry: Modifier[];
}

const measureMs = 40;
const measuring = { droppable: { strategy: MeasuringStrategy.WhileDragging, frequency: measureMs } };

const zoneOf = (over: Over | null): string | undefined => over?.data.current?.zone;
const entryOf = (over: Over | null): string | undefined => {
  const id = over && botOf(over.id);
  return id === over?.id ? undefined : (id ?? undefined);
};

/** A tile is carried by where it was grabbed, a row becomes a card with the pointer in its middle. */
function carryOf({ active, activatorEvent: { target }, activatorEvent }: DragStartEvent): Modifier[] {
  const grabbed = getEventCoordinates(activatorEvent);
  const entry = target instanceof Element && target.closest("[data-entry]");
  if (!grabbed || !entry || active.data.current?.zone === "pins") return [];
  const { left, top, width, height } = entry.getBoundingClientRect();
  const x = grabbed.x - left - width / 2;
  const y = grabbed.y - top - height / 2;
  return [({ transform }) => ({ ...transform, x: transform.x + x, y: transform.y + y })];
}

/** The drag that is under way, and what the drag kit is to do with the pointer. */
export function useDragging(store: Store, { pins, sections }: Arrangement, onStart: () => void) {
  const [drag, setDrag] = useState<Drag>();
  const sensors = useSensors(useSensor(PointerSensor, { activationConstraint: { distance: 5 } }));
  const home = drag?.staging ? "pins" : drag?.origin;
  const aim = useRef({ at: [] as Collision[], held: false });
  const collisionDetection = useMemo((): CollisionDetection => {
    const look = aimFrom(home);
    return (args) => {
      if (!aim.current.held) aim.current.at = look(args);
      return aim.current.at;
    };
  }, [home]);

  /** A tile more or less moves all others: the aim stays until their boxes have been measured anew. */
  const holdAim = () => {
    aim.current.held = true;
    setTimeout(() => {
      aim.current.held = false;
      setDrag((now) => now && { ...now });
    }, 2 * measureMs);
  };

  const listOf = (zone: string): readonly string[] =>
    zone === "pins"
      ? pins
      : (sections.find(({ id }) => id === sectionOf(zone))?.members.map(({ id }) => id) ?? []);

  return {
    drag,
    handlers: {
      sensors,
      collisionDetection,
      measuring,

      onDragStart(event: DragStartEvent) {
        const { id, data } = event.active;
        onStart();
        setDrag({ id: botOf(id), origin: data.current?.zone, carry: carryOf(event) });
      },

      onDragOver({ over }: DragOverEvent) {
        if (!drag) return;
        const zone = zoneOf(over);
        const guest = drag.origin !== "pins" && zone === "pins";
        if (guest !== (drag.staging !== undefined)) holdAim();
        const onto = pins.indexOf(entryOf(over) ?? "");
        const staged = () => pins.toSpliced(onto < 0 ? pins.length : onto, 0, drag.id);
        setDrag({ ...drag, over: zone, staging: guest ? (drag.staging ?? staged()) : undefined });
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
