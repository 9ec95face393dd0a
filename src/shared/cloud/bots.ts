// What the cloud keeps about the Bots: which is primary, the sidebar, templates, proposals and published pages.

import { amount, flag, given, moment, shape, string, text, webAddress, written } from "../read.ts";

export interface SidebarLayout {
  pins?: readonly string[];
  hidden?: readonly string[];
  order?: readonly string[];
  groups?: readonly { id: string; name: string; bots: readonly string[] }[];
  looseAt?: number;
}

/** A Bot to copy. */
interface BotTemplate {
  kind: "halvex-bot-template";
  version: 1;
  name: string;
  look: { shape: string; color: string };
  about: string;
  /** "AGENTS.md" and "SOUL.md". */
  files: Readonly<Record<string, string>>;
  routines: readonly {
    name: string;
    message: string;
    /** JSON text. */
    schedule: string;
    outcome: string;
    enabled: boolean;
  }[];
  skills: readonly { name: string; files: Readonly<Record<string, string>> }[];
  starters?: readonly unknown[];
  title?: string;
}

/** A change to its own files that a Bot asks for. */
export const readProposal = shape({
  id: string,
  /** The Bot. */
  owner: String,
  /** In the Bot's workspace. */
  file: string,
  title: string,
  createdAt: amount,
  reason: written,
  /** The proposed text of the file. */
  content: written,
  /** "cloud" when the cloud computer writes the file itself; the last three come with it. */
  appliedBy: written,
  current: written,
  result: written,
  problem: written,
});

export type Proposal = ReturnType<typeof readProposal>;
type ProposalRow = Proposal & { status: "pending" | "approved" | "rejected" };

const address = (value: unknown): string => webAddress(value, 4000);

/** A web page that a Bot made, and the cloud service keeps. */
export const readPage = shape({
  id: text,
  title: text,
  /** Its private address, which ends with time: it holds "/p/<id>/<seconds>.". */
  url: address,
  updatedAt: (value) => moment(value) ?? 0,
  shared: flag,
  /** Where anybody can open it. */
  shareUrl: given(address),
  /** The Bot that made it. */
  bot: given(text),
});

export type PublishedPage = ReturnType<typeof readPage>;

interface BotRow {
  id: string;
  primary: boolean;
}

export interface BotPaths {
  "GET /session/bots": () => readonly BotRow[] | { bots: readonly BotRow[] };
  "POST /session/bots/primary": (body: { id: string }) => void;
  "POST /session/provision?agent=:id": () => void;

  /** Revision 0 is empty. */
  "GET /session/layout": () => { rev: number } & SidebarLayout;
  /** Refuses an old revision. */
  "PUT /session/layout": (body: { baseRev: number; layout: SidebarLayout }) => { rev: number };

  "POST /session/templates": (body: unknown) => { url?: string; reason?: string };
  "GET /t/:id.json": () => BotTemplate;
  "GET /session/proposals": () => readonly ProposalRow[] | { proposals: readonly ProposalRow[] };
  "POST /session/proposals/:id": (body: { status: "approved" | "rejected"; apply?: boolean }) => {
    applied?: boolean;
    proposal?: { applied?: boolean };
  };

  "GET /session/pages": () => { pages: readonly PublishedPage[] };
  "POST /session/pages/:id/share": (body: { on: boolean }) => { page?: PublishedPage; reason?: string };
}
