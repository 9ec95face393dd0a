import type { CatalogEntry, ConnectorDirectory } from "../../app/connectors.ts";

export const allSteps = ["meet", "computer", "jobs", "role", "connect", "notify", "wake"] as const;

export type Step = (typeof allSteps)[number];

export interface WorkArea {
  id: string;
  label: string;
  /** The apps that go with it. */
  apps: readonly string[];
}

/** What people mainly do. */
export const workAreas: readonly WorkArea[] = [
  { id: "code", label: "写代码", apps: ["github", "cloudflare", "linear", "supabase"] },
  { id: "design", label: "设计", apps: ["notion", "linear", "github"] },
  { id: "content", label: "市场与内容", apps: ["notion", "linear"] },
  { id: "sales", label: "销售", apps: ["notion", "stripe"] },
  { id: "support", label: "客服", apps: ["linear", "notion"] },
  { id: "finance", label: "财务与行政", apps: ["stripe", "notion"] },
  { id: "ops", label: "运营", apps: ["notion", "linear", "github"] },
  { id: "life", label: "生活琐事", apps: ["notion"] },
];

const usual = ["github", "notion", "linear", "cloudflare"];
const most = 4;

/** The apps to connect now: those of the work first, and only those that take no more than a sign-in. */
export function offeredApps({ catalog }: ConnectorDirectory, wanted: readonly string[] = []): CatalogEntry[] {
  const ids = [...new Set([...wanted, ...usual])];
  return ids
    .flatMap((id) => catalog.find((entry) => entry.id === id && entry.kind === "oauth") ?? [])
    .filter(({ unavailable }) => !unavailable)
    .slice(0, most);
}

/** The apps that the Bots can use already. */
export const linkedNames = ({ catalog, connections }: ConnectorDirectory): string[] =>
  connections
    .filter(({ state }) => state === "connected")
    .map(({ id }) => catalog.find((entry) => entry.id === id)?.name ?? id);
