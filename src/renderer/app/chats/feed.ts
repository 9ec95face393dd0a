import { isRecord, type Raw, record, string } from "../../../shared/read.ts";
import { ownId } from "../model/message-reading.ts";
import { equal } from "../model/same.ts";

/** The part of a transcript that a window holds. */
export interface Feed {
  /** Oldest first. Messages that say what they said before keep their identity. */
  messages: readonly unknown[];
  /** Message key to its place. */
  places: ReadonlyMap<string, number>;
  /** Asks for what is new since; without it the chat is read anew. */
  cursor?: string;
  /** Asks for the page before the first message; none at the chat's beginning. */
  earlier?: string;
  /** Messages before which whole pages can be let go, oldest first, and the cursor that brings those back. */
  seams: readonly { key: string; earlier: string }[];
}

/** What tells a message of a transcript from the others. */
export function messageKey(message: unknown): string {
  const { role, timestamp, __vezuzido } = record(message);
  const { id } = record(__vezuzido);
  return typeof id === "string" || typeof id === "number" ? String(id) : `${role}|${timestamp}`;
}

const placesOf = (messages: readonly unknown[]): Map<string, number> =>
  new Map(messages.map((message, place) => [messageKey(message), place]));

const cursorIn = (value: unknown): string | undefined => string(value) || undefined;

/** Where the page of such an answer ends, older messages can be asked for. */
const olderIn = ({ hasMore, olderCursor }: Raw): string | undefined =>
  hasMore === false ? undefined : cursorIn(olderCursor);

const kept = (held: Feed | undefined, message: unknown): unknown => {
  const before = held?.messages[held.places.get(messageKey(message)) ?? -1];
  return equal(before, message) ? before : message;
};

/** A transcript's last page, alone. */
export function opened(answer: Raw, page: readonly unknown[], held?: Feed): Feed {
  const messages = page.map((message) => kept(held, message));
  return {
    messages,
    places: placesOf(messages),
    cursor: cursorIn(answer.deltaCursor),
    earlier: olderIn(answer),
    seams: [],
  };
}

/** Where the page begins in what is held. Of messages with the same id the one counts that is followed alike. */
function meetingPlace({ messages, places }: Feed, [first, second]: readonly unknown[]): number | undefined {
  const last = first === undefined ? undefined : places.get(messageKey(first));
  if (last === undefined || second === undefined) return last;
  const [key, next] = [messageKey(first), messageKey(second)];
  const isIt = (message: unknown, place: number) =>
    messageKey(message) === key && place + 1 < messages.length && messageKey(messages[place + 1]) === next;
  const place = messages.findLastIndex(isIt);
  return place < 0 ? last : place;
}

/**
 * The last page behind the older messages that are held; nothing when the two don't meet, for what lies between is
 * unknown then.
 */
export function renewed(held: Feed, answer: Raw, page: readonly unknown[]): Feed | undefined {
  const meet = meetingPlace(held, page);
  if (meet === undefined) return undefined;
  const last = opened(answer, page, held);
  if (meet === 0) return { ...last, earlier: held.earlier };
  const messages = [...held.messages.slice(0, meet), ...last.messages];
  const seams = held.seams.filter(({ key }) => (held.places.get(key) ?? meet) < meet);
  if (last.earlier) seams.push({ key: messageKey(page[0]), earlier: last.earlier });
  return { ...last, messages, places: placesOf(messages), earlier: held.earlier, seams };
}

/** The feed with what a delta answer tells: known messages change in place, new ones follow. */
export function continued(feed: Feed, { deltaCursor }: Raw, news: readonly unknown[]): Feed {
  const cursor = cursorIn(deltaCursor) ?? feed.cursor;
  if (news.length === 0) return { ...feed, cursor };
  const messages = [...feed.messages];
  const places = new Map(feed.places);
  for (const entry of news) {
    const { message } = record(entry);
    const told = isRecord(message) ? message : entry;
    const key = messageKey(told);
    const place = places.get(key) ?? messages.length;
    messages[place] = kept(feed, told);
    places.set(key, place);
  }
  return { ...feed, messages, places, cursor };
}

/** The feed with an older page in front. */
export function preceded(feed: Feed, answer: Raw, page: readonly unknown[]): Feed {
  const older = page.filter((message) => !feed.places.has(messageKey(message)));
  const earlier = page.length > 0 ? cursorIn(answer.olderCursor) : undefined;
  if (older.length === 0) return { ...feed, earlier };
  const messages = [...older, ...feed.messages];
  const first = feed.messages[0];
  const seam = first !== undefined && feed.earlier && { key: messageKey(first), earlier: feed.earlier };
  return {
    ...feed,
    messages,
    places: placesOf(messages),
    earlier,
    seams: seam ? [seam, ...feed.seams] : feed.seams,
  };
}

/** The feed up to that message, from which on everything is gone; what it ends with by now is read anew. */
export function endedBefore(feed: Feed, id: string): Feed {
  const place = feed.messages.findIndex((message) => ownId(message) === id);
  if (place < 0) return { ...feed, cursor: undefined };
  const messages = feed.messages.slice(0, place);
  const places = placesOf(messages);
  return {
    ...feed,
    messages,
    places,
    cursor: undefined,
    seams: feed.seams.filter(({ key }) => places.has(key)),
  };
}

/** How many messages follow the last place at which the feed can be cut. */
export const sinceSeam = ({ messages, places, seams }: Feed): number =>
  messages.length - (places.get(seams.at(-1)?.key ?? "") ?? 0);

/** The feed without its oldest pages, so that no more than `most` messages stay, as far as whole pages allow. */
export function trimmed(feed: Feed, most: number): Feed {
  const { messages, places, seams } = feed;
  if (messages.length <= most) return feed;
  const starts = seams.map(({ key }) => places.get(key) ?? 0);
  const enough = starts.findIndex((start) => messages.length - start <= most);
  const cut = enough < 0 ? seams.length - 1 : enough;
  const seam = seams[cut];
  if (!seam) return feed;
  const rest = messages.slice(starts[cut]);
  return {
    ...feed,
    messages: rest,
    places: placesOf(rest),
    earlier: seam.earlier,
    seams: seams.slice(cut + 1),
  };
}
