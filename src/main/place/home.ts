import type { Place } from "../../shared/records.ts";

/** What is known of a gateway that was joined, and of the account that came with it. */
export interface Facts {
  /** The account is the person's own: they neither visit somebody else's Bots nor came by a gateway's code alone. */
  own: boolean;
  /** It came without a gateway, for no computer runs its Bots yet. */
  fresh: boolean;
  /** This computer can run a gateway. */
  possible: boolean;
  /** Where its Bots lived when this computer last had to do with them. */
  before?: Place | undefined;
  /** The cloud service's word on whether they run on a computer that is online; null when it gives none. */
  told?: { online: boolean } | null;
}

/** Where the Bots live from now on; undefined while nobody can say. */
export function homeOf({ own, fresh, possible, before, told }: Facts): Place | undefined {
  if (!own) return "cloud";
  if (!possible) return fresh ? undefined : "cloud";
  if (fresh) return "local";
  return before ?? (told ? (told.online ? "cloud" : "local") : undefined);
}
