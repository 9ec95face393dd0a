import type { Handlers } from "../../shared/channels.ts";
import type { Clock } from "../../shared/clock.ts";
import type { UpdateState } from "../../shared/records.ts";
import type { Variant } from "../variant.ts";

export interface UpdateSetting {
  /** The application data folder of this person. */
  data: string;
  variant: Pick<Variant, "demoBuild" | "version">;
  packaged: boolean;
  clock: Clock;
  /** Ends the application the ordinary way, so that `finishOnQuit` runs. */
  quit(): void;
}

/** Keeps the application up to date from signed releases. */
export interface Updates {
  /** An empty record until `startUpdates` has run. */
  readonly state: UpdateState;
  readonly handlers: Pick<Handlers, "update" | "checkUpdate" | "setUpdate" | "installUpdate">;
  startUpdates(): void;
  /** Hears the whole state after every change. */
  onUpdate(listener: (state: UpdateState) => void): void;
  /** Puts a ready update in the application's place; the last thing before the process ends. */
  finishOnQuit(): void;
}

export type CreateUpdates = (setting: UpdateSetting) => Updates;
