import type { Host } from "../../../shared/channels.ts";

/** An outside app that the person has connected. */
export interface AppTarget {
  kind: "app";
  id: string;
  name: string;
  state: string;
}

/** Never fails; asked anew after a minute. */
export async function connectedApps(_host: Pick<Host, "session">): Promise<readonly AppTarget[]> {
  return [];
}

/** The apps as they are known, asked for while `ready`. */
export function useApps(_host: Pick<Host, "session">, _ready: boolean): readonly AppTarget[] {
  return [];
}
