/*
 * Carries out the file requests of the pages: it gets bytes from the gateway or, for inbound
 * pictures when the gateway is local, straight from its folder, and then returns them as base64 or
 * hands them to a save dialog. What a page shows is limited to 20 MiB, and small() turns every
 * breach of that into one message; what is saved has no such limit. Names and paths from outside
 * pass storableName, the inbound pattern or within() before they reach a local path.
 */
import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import type { Handlers } from "../../shared/channels.ts";
import { storableName } from "../../shared/file-name.ts";
import { record } from "../../shared/read.ts";
import type { SaveOutcome } from "../../shared/records.ts";
import type { Desktop, SaveOptions, Window } from "../desktop/desktop.ts";
import { isFull } from "../disk.ts";
import type { Link } from "../link/link.ts";
import { TooLarge } from "../net/http.ts";
import { fitting } from "./fitting.ts";
import { saveForeign } from "./save.ts";
import { within } from "./within.ts";

interface FileSetting {
  desktop: Pick<Desktop, "saveDialog" | "browse" | "reveal" | "clipboard" | "downloads">;
  link: Pick<Link, "call" | "fetch" | "place">;
  /** The folder in which the gateway on this computer keeps its files. */
  state: string;
  /** The window that dialogs belong to. */
  window(): Window | null;
}

type FileRequest =
  | "save"
  | "read"
  | "inbound"
  | "saveText"
  | "saveBytes"
  | "copyImage"
  | "workspaceRead"
  | "workspaceSave"
  | "workspaceReveal";

/** How large a file may be that a page shows. */
const shown = 20 * 1024 * 1024;

/** Of a name to save under: there is room for a number behind it. */
const mostBytes = 240;

/**
 * Fits "cat---" followed by a lowercase UUID and ".png"; a leading dot or any slash is refused, so
 * the name can't lead out of the folder it is joined to.
 */
const inboundName = /^(?!\.)[^/\\]{1,200}---[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}(\.[a-zA-Z\d]{1,8})?$/;

const base64 = (bytes: Uint8Array): string => Buffer.from(bytes).toString("base64");

/** The files of Bots and people: shown in a page, saved where the person wants, or found in the file manager. */
export function fileRequests({ desktop, link, state, window }: FileSetting): Pick<Handlers, FileRequest> {
  /** An artifact's bytes, or the address where only a browser can open it. */
  async function artifact(
    sessionKey: string,
    artifactId: string,
    most?: number,
  ): Promise<Uint8Array | { address: string }> {
    // The gateway may answer in three ways, tried in this order: the content itself, a path on the
    // gateway, or a web address that is passed back unopened.
    const { data, url } = record(await link.call("artifacts.download", { sessionKey, artifactId }));
    if (typeof data === "string") return Buffer.from(data, "base64");
    if (typeof url === "string" && url.startsWith("/")) return link.fetch(url, most);
    if (typeof url === "string" && /^https?:/i.test(url)) return { address: url };
    throw new Error("云电脑没给出这个文件的内容");
  }

  async function workspaceFile(sessionKey: string, path: string, most?: number): Promise<Uint8Array> {
    // A failed download call counts as no address, and the older-style answer with the content
    // inside is asked for instead.
    const { url } = record(
      await link.call("sessions.files.download", { sessionKey, path }).catch(() => null),
    );
    if (typeof url === "string" && url.startsWith("/")) return link.fetch(url, most);
    const { content, encoding } = record(
      record(await link.call("sessions.files.get", { sessionKey, path })).file,
    );
    if (typeof content !== "string") throw new Error("没取到这个文件");
    // Any encoding other than "base64" is taken as plain text.
    return Buffer.from(content, encoding === "base64" ? "base64" : "utf8");
  }

  async function localInbound(name: string): Promise<Uint8Array> {
    const path = join(state, "media/inbound", name);
    try {
      // The size is looked up first, so a file that is too large isn't read into memory.
      if ((await stat(path)).size > shown) throw new TooLarge();
      return await readFile(path);
    } catch (error) {
      // TooLarge goes on unchanged because small() must recognise it; other errors become one
      // message that doesn't show the path.
      throw error instanceof TooLarge ? error : new Error("没取到这个文件");
    }
  }

  async function askSave(
    name: string,
    content: Uint8Array | string,
    options: { otherwise?: string } & Pick<SaveOptions, "filter"> = {},
  ): Promise<SaveOutcome> {
    const { otherwise = "文件", filter } = options;
    // within() gives null when the name comes down to the folder itself or leaves it; the dialog
    // then proposes the fallback name.
    const path = await desktop.saveDialog({
      path:
        within(desktop.downloads, fitting(storableName(name), mostBytes)) ??
        join(desktop.downloads, otherwise),
      ...(filter && { filter }),
      window: window() ?? undefined,
    });
    if (!path) return "canceled";
    try {
      await saveForeign(path, content);
    } catch (error) {
      if (isFull(error)) throw new Error("磁盘满了，没存下来");
      throw new Error(`没能存到这里（${(error as NodeJS.ErrnoException).code}）`);
    }
    return "saved";
  }

  return {
    async read(sessionKey, artifactId) {
      // An answer with an address passes small() untouched, as it holds no bytes to measure, and
      // is refused on the next line.
      const file = await small(artifact(sessionKey, artifactId, shown), "文件太大，存下来再看吧");
      if ("address" in file) throw new Error("这个文件只能在浏览器里打开");
      return base64(file);
    },
    async save(sessionKey, artifactId, name) {
      // No limit is passed here, so a file too large to show can still be saved.
      const file = await artifact(sessionKey, artifactId);
      if (!("address" in file)) return askSave(name, file);
      await desktop.browse(file.address);
      return "opened";
    },
    async inbound(ref) {
      // Takes what follows the last slash; without a slash that is the whole reference.
      const name = ref.slice(ref.lastIndexOf("/") + 1);
      if (!inboundName.test(name)) throw new Error("图片名不对");
      const file =
        link.place === "local"
          ? localInbound(name)
          : link.fetch(`/halvex/media/inbound/${encodeURIComponent(name)}`, shown);
      return base64(await small(file, "图片太大"));
    },
    saveText: (name, text) =>
      askSave(name, text, { otherwise: "对话.md", filter: { name: "Markdown", extensions: ["md"] } }),
    saveBytes: (name, content) => askSave(name, Buffer.from(content, "base64")),
    async copyImage(content) {
      if (!(await desktop.clipboard.writePicture(Buffer.from(content, "base64"))))
        throw new Error("图片是空的");
    },
    workspaceRead: async (sessionKey, path) =>
      base64(await small(workspaceFile(sessionKey, path, shown), "文件太大，存下来再看吧")),
    workspaceSave: async (sessionKey, path, name) => askSave(name, await workspaceFile(sessionKey, path)),
    async workspaceReveal(sessionKey, path) {
      // With a gateway elsewhere, its paths mean nothing to the file manager here.
      if (link.place !== "local") return false;
      const { root } = record(await link.call("sessions.files.get", { sessionKey, path }));
      // Two steps: the root that the gateway names must lie below the state folder, and the file
      // below that root. Either one failing gives null, and the page hears false.
      const file = typeof root === "string" && within(state, root) ? within(root, path) : null;
      if (file) desktop.reveal(file);
      return file !== null;
    },
  };
}

/** The file, unless it is larger than a page may show. */
async function small<T extends object>(file: Promise<T>, refusal: string): Promise<T> {
  // Expects the promise, not the value, so that a TooLarge thrown while fetching gets the same
  // message as the check below.
  const found = await file.catch((error) => {
    throw error instanceof TooLarge ? new Error(refusal) : error;
  });
  // Catches content that came inside an answer, where no limit was sent along; exactly 20 MiB
  // still passes.
  if (found instanceof Uint8Array && found.length > shown) throw new Error(refusal);
  return found;
}
