// What the cloud keeps about the Bots: which is primary, the sidebar, templates, proposals and published pages.

export interface SidebarLayout {
  pins?: readonly string[];
  hidden?: readonly string[];
  order?: readonly string[];
  groups?: readonly { id: string; name: string; bots: readonly string[] }[];
  looseAt?: number;
}

/** A Bot to copy. */
export interface BotTemplate {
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
export interface Proposal {
  id: string;
  owner: string;
  file: string;
  title: string;
  status: "pending" | "approved" | "rejected";
  createdAt: number;
  reason?: string;
  content?: string;
  appliedBy?: "cloud";
  current?: string;
  result?: string;
  problem?: string;
}

export interface PublishedPage {
  id: string;
  title: string;
  /** One that expires holds "/p/<id>/<seconds>.". */
  url: string;
  updatedAt: number;
  shared: boolean;
  shareUrl?: string;
  bot?: string;
}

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
  "GET /session/proposals": () => readonly Proposal[] | { proposals: readonly Proposal[] };
  "POST /session/proposals/:id": (body: { status: "approved" | "rejected"; apply?: boolean }) => {
    applied?: boolean;
    proposal?: { applied?: boolean };
  };

  "GET /session/pages": () => { pages: readonly PublishedPage[] };
  "POST /session/pages/:id/share": (body: { on: boolean }) => { page?: PublishedPage; reason?: string };
}
