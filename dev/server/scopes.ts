import type { Admitted } from "./admission.ts";

const approvals = /^(exec|plugin)\.approval\./;

const admin =
  /^(agents\.(create|update|delete|files\.set)|config\.patch|channels\.pairing\.(approve|dismiss)|(device|node)\.pair\..*|halvex\.(rules|tools)\.set)$/;

const reads =
  /\.(list|get|status|history|state|search|read|runs|subscribe|policy|usage|muted|download|warm|report)$/;

/** The scope that a method asks for and the client lacks. */
export function missingScope({ role, scopes }: Admitted, method: string): string | null {
  if (role === "node") return method.startsWith("node.") ? null : "operator.read";
  const needed = approvals.test(method)
    ? "operator.approvals"
    : admin.test(method)
      ? "operator.admin"
      : reads.test(method)
        ? "operator.read"
        : "operator.write";
  return scopes.includes(needed) ? null : needed;
}
