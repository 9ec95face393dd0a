import { askerOf, type Executors, type InvokeRequest } from "../../shared/calls.ts";
import type { Clock } from "../../shared/clock.ts";
import { destinationParameters } from "../../shared/commands.ts";
import { type Raw, string } from "../../shared/read.ts";
import { Turns } from "../turns.ts";

type Entry = keyof typeof destinationParameters;

/** Several entries at once mostly go into the same calendar. */
const fresh = 5000;

const goesSomewhere = (command: string): command is Entry => Object.hasOwn(destinationParameters, command);

/** Finds out where new entries will really go: a Bot may name no calendar, list or folder, or one that isn't there. */
export function createDestinations(
  destinationOf: Executors["destinationOf"],
  clock: Clock,
  checkRoom: (asker: string) => void,
) {
  /** A Bot that asks for hundreds of entries keeps no other from the calendar. */
  const turns = new Turns();
  const known = new Map<string, Promise<string>>();

  function look(command: Entry, named: string): Promise<string> {
    const key = `${command} ${named}`;
    const last = known.get(key);
    if (last) return last;
    const found = destinationOf(command, named);
    const forget = () => known.delete(key);
    known.set(key, found);
    found.catch(forget);
    clock.after(fresh, forget);
    return found;
  }

  /** The call's parameters with the place that its entry goes into. */
  return async ({ command, params, sessionKey }: InvokeRequest): Promise<Raw> => {
    if (!goesSomewhere(command)) return params;
    const parameter = destinationParameters[command];
    const asker = askerOf(sessionKey);
    const place = await turns.take(asker, async () => {
      checkRoom(asker);
      return look(command, string(params[parameter]));
    });
    return place ? { ...params, [parameter]: place } : params;
  };
}
