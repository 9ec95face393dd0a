import type { Quote } from "../../src/renderer/app/chats/drafts.ts";
import type { Prefs } from "../../src/renderer/app/chats/prefs.ts";
import type { Attachment } from "../../src/renderer/app/model/attachments.ts";
import type { Bot } from "../../src/renderer/app/model/bots.ts";
import type { ChatLine } from "../../src/renderer/app/model/lines.ts";
import type { Profile } from "../../src/renderer/app/model/profile.ts";
import type { Approval, LinkState, NodeStatus, TrailEntry } from "../../src/shared/records.ts";
import type { Turn } from "../model/turn.ts";
import type { Asked } from "./asked.ts";

type PerChat<T> = Readonly<Record<string, T>>;

/** All that the phone's page knows. Tables are by chat id (a Bot's id or "room:<gid>"), `live` by session key. */
export interface State {
  link: LinkState;
  /** The Bots, then the rooms. */
  bots: Bot[];
  defaultId?: string;
  listed: boolean;
  selection?: string;
  /** The list lies over the open chat, as at the start of a phone's page: what comes there is new. */
  covered: boolean;
  lines: PerChat<ChatLine[]>;
  loaded: PerChat<true>;
  live: PerChat<Turn>;
  faults: PerChat<string>;
  /** Why the last reply failed, as the transcript tells. */
  failures: PerChat<string>;
  /** Why a reply did not come about, until the person has looked there. */
  unanswered: PerChat<string>;
  profiles: PerChat<Profile>;
  /** What stands in the composers. */
  drafts: PerChat<string>;
  /** What came back into the composers unsent, photos alone by their names. It counts as long as it stands there. */
  returned: PerChat<string>;
  /** What the person had written to Bots that were deleted on another device. */
  farewell: string;
  replying: PerChat<Quote | undefined>;
  files: PerChat<readonly Attachment[]>;
  /** How many more are being read for them. */
  coming: PerChat<number>;
  /** Lines that the person has deleted on another device. */
  deleted: PerChat<readonly string[]>;
  /** The last line seen, or "start". */
  seen: PerChat<string>;
  approvals: Approval[];
  asked: readonly Asked[];
  trails: TrailEntry[];
  node: NodeStatus;
  prefs: Prefs;
  watching?: { id: string; teach: boolean };
}

/** The composer of that chat begins with these words. */
export const holds = ({ drafts }: State, chat: string, text: string): boolean =>
  `${drafts[chat] ?? ""}\n\n`.startsWith(`${text}\n\n`);

export const namesOf = (files: readonly Attachment[] = []): string =>
  files.map(({ name }) => name).join("、");

/** What came back into the composer unsent, as long as it begins with that. */
export function returnedIn(state: State, chat: string, words = state.returned[chat] ?? ""): string {
  return holds(state, chat, words) || namesOf(state.files[chat]).startsWith(words) ? words : "";
}

/** The tables by chat id or session key. */
export const tables = [
  "lines",
  "loaded",
  "live",
  "faults",
  "failures",
  "unanswered",
  "profiles",
  "drafts",
  "returned",
  "replying",
  "files",
  "coming",
  "deleted",
  "seen",
] as const satisfies (keyof State)[];

/** What is known of a gateway that was not heard from yet. */
export const unheard = {
  bots: [],
  asked: [],
  listed: false,
  selection: undefined,
  lines: {},
  loaded: {},
  live: {},
  faults: {},
  failures: {},
  unanswered: {},
  profiles: {},
  deleted: {},
} satisfies Partial<State>;
