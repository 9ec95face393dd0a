/*
 * Plays the screen side of the desktop host in memory: a picture painted on a canvas, two system
 * permissions and a list of grants per Bot and app. Permissions and grants live in the closure of
 * one call, so a new host starts from the same values. Readers get the current object, while
 * changes put a new one in its place.
 */
import type { ScreenGrant, ScreenPermissions } from "../../../shared/records.ts";
import { base64 } from "../../app/model/attachments.ts";
import type { Desk, Members } from "../desk.ts";

/** The part of the screen that the person would have framed: a terminal with an error. */
async function paint(): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(480, 270);
  const pen = canvas.getContext("2d")!;
  pen.fillStyle = "#1b1d22";
  pen.fillRect(0, 0, 480, 270);
  pen.fillStyle = "#ff6b60";
  pen.font = "14px ui-monospace, monospace";
  pen.fillText("Error: connect ECONNREFUSED 127.0.0.1:5432", 24, 140);
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
}

/** What the Bots may see and do on this Mac's screen. */
export function screenMembers({
  clock,
}: Desk): Members<
  | "captureScreen"
  | "screenAccess"
  | "screenGrant"
  | "appIcon"
  | "screenApps"
  | "screenGrants"
  | "screenRevoke"
> {
  let access: ScreenPermissions = { accessibility: true, screenRecording: false };
  let grants: ScreenGrant[] = [
    { agentId: "main", app: "com.alibaba.dingtalkmac", name: "钉钉", until: clock.now() + 23 * 60_000 },
  ];
  return {
    async captureScreen() {
      const picture = await paint();
      const content = base64(picture);
      const name = "屏幕截图 120000.png";
      // The size counts the PNG's bytes, not the longer base64 text.
      return { name, mimeType: "image/png", content, size: picture.length, allowed: true };
    },
    screenAccess: () => access,
    // The permission turns up only after 1.5 seconds on the clock, so screenAccess still gives the
    // old value right after the call.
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
      // A grant stays unless both Bot and app match; the same app granted to another Bot is
      // untouched.
      grants = grants.filter((one) => one.agentId !== agentId || one.app !== app);
    },
  };
}
