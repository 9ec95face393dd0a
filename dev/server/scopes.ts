import type { Admitted } from "./admission.ts";

const approvals = /^(exec|plugin)\.approval\./;

/** What changes the Bots, their computer, or what is kept about the chats. */
const admin = new RegExp(
  `^(${[
    "agents\\.(create|update|delete|files\\.set)",
    "config\\.patch",
    "cron\\.(add|update|remove|run)",
    "channels\\.pairing\\.(approve|dismiss)",
    "(device|node)\\.pair\\..*",
    "halvex\\.((rules|tools)\\.set|chat\\.patch|draft\\.approve|memory\\.forget|push\\.mute|skills\\.save)",
    "sessions\\.(branches\\.switch|reset)",
    "skills\\.workshop\\.(applyDraft|archive|discardDraft)",
  ].join("|")})$`,
);

/** All that a guest may ask the cloud service to do; the rest they may only read. */
const guests = /^POST \/session\/(warm|grant|invite|review|vault\/form)$/;

/** Whether the cloud service leaves this to the owner of the computer. */
export const isOwners = (route: string): boolean => !route.startsWith("GET ") && !guests.test(route);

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
