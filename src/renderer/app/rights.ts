import type { Host } from "../../shared/channels.ts";
import type { ToolTier } from "../../shared/methods/permissions.ts";
import { type Raw, record, string } from "../../shared/read.ts";
import { unlessMissing } from "../../shared/unheard.ts";
import { type ConnectorAccount, unslotted } from "./connectors.ts";

/** The value that all of them have. */
function common(all: readonly unknown[]): ToolTier | undefined {
  const [first] = all;
  return string(first) && all.every((one) => one === first) ? (first as ToolTier) : undefined;
}

/**
 * The gateway keeps rights by server, and a new account brings servers of its own, with the usual ones. It gets what all
 * others of its app have in common: what is forbidden there is forbidden with the new one, too.
 */
export async function adoptRights(
  host: Pick<Host, "call">,
  { slot }: Pick<ConnectorAccount, "slot">,
  servers: readonly string[],
): Promise<void> {
  if (servers.length === 0) return;
  const policy = await host.call("halvex.tools.policy").catch(unlessMissing);
  if (!policy) return;
  const known = record(record(policy).servers);
  const end = slot > 1 ? `-${slot}` : "";
  for (const kind of new Set(servers.map(unslotted))) {
    const server = kind + end;
    const others = servers
      .filter((one) => unslotted(one) === kind && one !== server)
      .map((one): Raw => record(known[one]));
    const whole = (name: "reads" | "writes") => common(others.map((rights) => rights[name]));
    const [reads, writes] = [whole("reads"), whole("writes")];
    if (reads || writes)
      await host.call("halvex.tools.set", { server, ...(reads && { reads }), ...(writes && { writes }) });
    const tools = others.map((rights) => record(rights.tools));
    for (const tool of Object.keys(tools[0] ?? {})) {
      const tier = common(tools.map((own) => own[tool]));
      if (tier) await host.call("halvex.tools.set", { server, tool, tier });
    }
  }
}
