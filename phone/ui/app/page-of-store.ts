import { route } from "../../../src/renderer/app/route.ts";
import { favorites, usual } from "../../../src/renderer/app/surroundings/reactions.ts";
import { sentFiles } from "../../../src/renderer/app/surroundings/sent.ts";
import { keepThumb, thumbOf } from "../../../src/renderer/app/surroundings/thumbs.ts";
import type { PageAccess } from "../../../src/renderer/ui/kit/page.ts";
import type { Store } from "../../store/store.ts";

/** The usual five stand still; what the person took lately follows them. */
const emojis = {
  ...favorites,
  bar: () => [
    ...usual,
    ...favorites
      .recent()
      .filter((emoji) => !usual.includes(emoji))
      .slice(0, 4),
  ],
};

/** The phone's page, for the parts that it shares with the desktop's. */
export const pageOf = ({ host, subscribe, snapshot, fault }: Store): PageAccess => ({
  host,
  link: { subscribe, get: () => snapshot().link },
  bots: { subscribe, get: () => snapshot().bots },
  emojis,
  sent: sentFiles,
  thumbs: { thumbOf, keepThumb },
  follow: route,
  tell(problem) {
    const { selection } = snapshot();
    if (selection === undefined) return undefined;
    fault(selection, problem);
    return () => {
      if (snapshot().faults[selection] === problem) fault(selection, "");
    };
  },
});
