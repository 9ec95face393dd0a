import type { ChatLine } from "../../app/model/lines.ts";
import { countsAsUnread } from "../../app/model/roles.ts";
import { undeleted } from "../../app/model/status.ts";

/**
 * The message of the person that a line answers, the chat's last one unless told otherwise, as long as it can be
 * answered anew. A routine's report answers none, and would be gone with all that came since.
 */
export function askedBefore(
  all?: readonly ChatLine[],
  hidden?: readonly string[],
  answer?: string,
): string | undefined {
  const lines = undeleted(all, hidden);
  const end = answer === undefined ? lines.length : lines.findLastIndex(({ id }) => id === answer) + 1;
  for (let place = end - 1; place >= 0; place--) {
    const line = lines[place]!;
    if (line.role === "user" && !line.send) return line.id;
    if (line.role === "bot" && line.routine) return undefined;
  }
  return undefined;
}

/** How many messages come after that one and its answers: they go out of sight when it is answered anew. */
export function followers(
  all: readonly ChatLine[] | undefined,
  hidden: readonly string[] | undefined,
  asked: string,
): number {
  const lines = undeleted(all, hidden);
  const since = lines.slice(lines.findIndex(({ id }) => id === asked) + 1);
  const next = since.findIndex((line) => line.role === "user" || (line.role === "bot" && line.routine));
  if (next < 0) return 0;
  return since.slice(next).filter((line) => (line.role === "user" ? !line.send : countsAsUnread(line)))
    .length;
}
