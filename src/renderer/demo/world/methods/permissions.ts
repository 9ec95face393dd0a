/*
 * Keeps the person's rules and permission tiers in memory and works out which tier holds for each
 * tool. It looks first at the tool itself, then at the server's setting for reads or writes, then
 * at the defaults. Setting null removes a tier, so that the next level shows through again.
 */
import type { ToolTier } from "../../../../shared/methods/permissions.ts";
import { list, worded } from "../../../../shared/read.ts";
import type { Methods, Params } from "../realm.ts";

interface Tiers {
  reads?: ToolTier;
  writes?: ToolTier;
  tools: Record<string, ToolTier>;
}

const tiers = new Set<unknown>(["always", "review", "ask", "never"] satisfies ToolTier[]);

/** Every server has these. */
const tools = [
  { name: "search", title: "查找", description: "按关键词找", writes: false },
  { name: "read", title: "查看一条", description: "读出全部内容", writes: false },
  { name: "create", title: "新建", description: "建一条新的", writes: true },
  { name: "delete", title: "删除", description: "删掉，找不回来", writes: true },
];

/** What Bots may do without asking: sentences of the person, and a tier for each server and tool. */
export function permissionMethods(): Methods {
  let rules = { ask: [] as string[], allow: [] as string[] };
  const defaults = { reads: "always", writes: "review" } as const;
  const servers = new Map<string, Tiers>();

  // Stores an empty record at the first question, so the caller always gets the stored object and
  // changes to it last. Merely listing a server's tools thus puts it into the policy.
  const tiersOf = (server: string): Tiers => {
    const known = servers.get(server) ?? { tools: {} };
    servers.set(server, known);
    return known;
  };

  // With nothing set, "create" writes and gets "review". Once reads is "never", "search" gets
  // "never" while "create" stays at "review". A tool's `own` is true only if it has a tier itself.
  function toolsOf(server: string) {
    const own = tiersOf(server);
    return {
      server,
      name: server,
      tools: tools.map(({ writes, ...tool }) => ({
        ...tool,
        own: Object.hasOwn(own.tools, tool.name),
        tier:
          own.tools[tool.name] ?? (writes ? (own.writes ?? defaults.writes) : (own.reads ?? defaults.reads)),
      })),
    };
  }

  /** No tier goes back to what holds above. */
  function choose<K extends string>(all: Partial<Record<K, ToolTier>>, key: K, tier: unknown): void {
    if (tier === null) delete all[key];
    else if (tiers.has(tier)) all[key] = tier as ToolTier;
    else throw new Error("不认识这种权限");
  }

  return {
    "halvex.rules.list": () => rules,
    "halvex.rules.set"({ ask, allow }: Params) {
      rules = { ask: list(ask).map(worded), allow: list(allow).map(worded) };
    },
    "halvex.tools.policy": () => ({ defaults, servers: Object.fromEntries(servers) }),
    "halvex.tools.list": ({ server }) => toolsOf(worded(server)),
    "halvex.tools.set"({ server, reads, writes, tool, tier }: Params) {
      const own = tiersOf(worded(server));
      // An absent field leaves its tier alone, unlike null, which clears it.
      if (reads !== undefined) choose(own, "reads", reads);
      if (writes !== undefined) choose(own, "writes", writes);
      if (tool !== undefined) choose(own.tools, worded(tool), tier);
      return toolsOf(worded(server));
    },
    "halvex.draft.approve": () => {},
  };
}
