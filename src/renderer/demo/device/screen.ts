import type { ScreenGrant, ScreenPermissions } from "../../../shared/records.ts";
import type { Desk, Members } from "../desk.ts";

/** What the Bots may see and do on this Mac's screen. */
export function screenMembers({
  clock,
}: Desk): Members<
  "screenAccess" | "screenGrant" | "appIcon" | "screenApps" | "screenGrants" | "screenRevoke"
> {
  let access: ScreenPermissions = { accessibility: true, screenRecording: false };
  let grants: ScreenGrant[] = [
    { agentId: "main", app: "com.alibaba.dingtalkmac", name: "钉钉", until: clock.now() + 23 * 60_000 },
  ];
  return {
    screenAccess: () => access,
    screenGrant(pane) {
      clock.after(1500, () => {
        access = { ...access, [pane]: true };
      });
    },
    appIcon: () => null,
    screenApps: () => [
      { id: "com.alibaba.DingTalkMac", name: "钉钉" },
      { id: "com.apple.Notes", name: "备忘录" },
      { id: "com.apple.Safari", name: "Safari" },
    ],
    screenGrants: () => grants,
    screenRevoke(agentId, app) {
      grants = grants.filter((one) => one.agentId !== agentId || one.app !== app);
    },
  };
}
