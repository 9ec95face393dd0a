import type { Message } from "../../../app/model/written.ts";
import type { Point } from "../../kit/Menu.tsx";

/** What is open over a chat: a menu at its point, or a sheet; one at a time. */
export type Over =
  | { kind: "chat"; at: Point }
  /** `picture` is the one that was pressed, counted from 0. */
  | { kind: "message"; at: Point; line: Message; picture?: number }
  | { kind: "emojis"; at: Point; line: Message }
  /** Asks to whom these messages go. */
  | { kind: "forward"; at: Point; ids: readonly string[]; above?: boolean }
  /** `near` is a time on the day to begin at. */
  | { kind: "days"; near?: number }
  | { kind: "routine"; id: string }
  /** The message that a new thread is about. */
  | { kind: "thread"; source: { id: string; text: string } }
  /** Without `carry` the Bot can't note down first what it still needs. */
  | { kind: "fresh"; carry?: boolean }
  | { kind: "rename" | "share" | "remove" | "versions" | "meetings" };
