import { record, worded } from "../../../shared/read.ts";
import { base64, fromBase64 } from "../../app/model/attachments.ts";
import { type Desk, later, type Members } from "../desk.ts";
import { utf8 } from "../world/bytes.ts";
import type { World } from "../world/contract.ts";
import { convert } from "./convert.ts";

const inbound = "media://inbound/";

/** Hands a file to the browser's downloads. */
function download(name: string, bytes: BlobPart): "saved" {
  const link = document.createElement("a");
  link.href = URL.createObjectURL(new Blob([bytes]));
  link.download = name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
  return "saved";
}

/** Files, pictures and link previews. */
export function fileMembers(
  desk: Desk,
  world: World,
): Members<
  | "save"
  | "read"
  | "inbound"
  | "preview"
  | "saveText"
  | "saveBytes"
  | "copyImage"
  | "workspaceRead"
  | "workspaceSave"
  | "workspaceReveal"
  | "quickLook"
  | "convert"
> {
  const artifact = async (sessionKey: string, artifactId: string) =>
    worded(record(await world.request("artifacts.download", { sessionKey, artifactId })).data);

  async function workspaceFile(sessionKey: string, path: string): Promise<string> {
    const { content, encoding } = record(
      record(await world.request("sessions.files.get", { sessionKey, path })).file,
    );
    return encoding === "base64" ? worded(content) : base64(utf8(worded(content)));
  }

  return {
    read: (sessionKey, artifactId) => later(desk, 300, () => artifact(sessionKey, artifactId)),
    save: async (sessionKey, artifactId, name) =>
      download(name, fromBase64(await later(desk, 300, () => artifact(sessionKey, artifactId)))),
    inbound: (ref) =>
      later(desk, 600, () => {
        const name = ref.startsWith(inbound) ? encodeURIComponent(ref.slice(inbound.length)) : "";
        const file = world.file(`/halvex/media/inbound/${name}`);
        if (!file) throw new Error("演示里没有这个文件的内容");
        return base64(file.bytes);
      }),
    async preview(url) {
      const { host } = new URL(url);
      return later(desk, 500, () => ({
        url,
        title: `${host} 上的一篇文章`,
        description: "这是演示里的链接预览：标题、摘要和配图都是在鼠标停上去的时候才去取的。",
        site: host,
        icon: `https://${host}/favicon.ico`,
      }));
    },
    saveText: (name, text) => download(name, text),
    saveBytes: (name, content) => download(name, fromBase64(content)),
    async copyImage(content) {
      const picture = new Blob([fromBase64(content)], { type: "image/png" });
      await navigator.clipboard.write([new ClipboardItem({ "image/png": picture })]).catch(() => {});
    },
    workspaceRead: workspaceFile,
    workspaceSave: async (sessionKey, path, name) =>
      download(name, fromBase64(await workspaceFile(sessionKey, path))),
    workspaceReveal: () => true,
    quickLook() {},
    convert,
  };
}
