/*
 * Serves a workspace held in memory, and collects the attachments of a session as artifacts. The
 * download call gives out an address made of a fixed prefix and the encoded path, and
 * workspaceFile turns such an address back into bytes. Sizes and times are worked out once, when
 * the methods are built.
 */
import { text, worded } from "../../../../shared/read.ts";
import { base64 } from "../../../app/model/attachments.ts";
import { utf8 } from "../bytes.ts";
import type { Methods, Params, Realm } from "../realm.ts";
import { artifacts } from "../seeds/artifacts.ts";
import { minute } from "../seeds/names.ts";
import { demoWorkspace } from "../seeds/workspace.ts";
import { sessionOf } from "../sessions.ts";

interface Entry {
  path: string;
  name: string;
  kind: "directory" | "file";
  size?: number;
  updatedAtMs: number;
}

const downloads = "/halvex/workspace/";

/** What the address of a Bot's file leads to. */
export function workspaceFile(address: string): { type: string; bytes: Uint8Array } | null {
  if (!address.startsWith(downloads)) return null;
  const content = demoWorkspace.get(decodeURIComponent(address.slice(downloads.length)));
  return content === undefined ? null : { type: "application/octet-stream", bytes: utf8(content) };
}

const nameOf = (path: string) => path.slice(path.lastIndexOf("/") + 1);

/**
 * The MIME type decides only about video; a picture is known by the ending of its label, so
 * "photo.JPG" gives "image" and "notes.pdf" gives "file".
 */
const typeOf = (mimeType = "", label: string) =>
  mimeType.startsWith("video/") ? "video" : /\.(png|jpe?g|gif|webp)$/i.test(label) ? "image" : "file";

export function fileMethods(realm: Realm): Methods {
  // Each file is ten minutes older than the one before it, so the third bears a time 20 minutes
  // before the realm began.
  const files = [...demoWorkspace].map(([path, content], place) => ({
    path,
    size: utf8(content).length,
    updatedAtMs: realm.began - place * 10 * minute,
  }));

  // Derives one level of folders from flat paths, as folders are not stored. In folder "a", the
  // path "a/b/c.md" leaves the name "b" with something deeper, which makes the directory "a/b".
  function entriesIn(folder: string): Entry[] {
    // The slash keeps folder "a" from matching "ab/c"; for the root the prefix stays empty, so
    // every path fits.
    const start = folder && `${folder}/`;
    const found = new Map<string, Entry>();
    for (const { path, size, updatedAtMs } of files) {
      if (!path.startsWith(start)) continue;
      const [name = "", ...deeper] = path.slice(start.length).split("/");
      const entry = { path: start + name, name, updatedAtMs };
      // Keyed by path, so that many files under one folder fold into a single entry, which takes
      // the time of the last of them.
      found.set(
        entry.path,
        deeper.length > 0 ? { ...entry, kind: "directory" } : { ...entry, kind: "file", size },
      );
    }
    const own = ".vezuzido";
    return [{ path: start + own, name: own, kind: "directory", updatedAtMs: realm.began }, ...found.values()];
  }

  // Expects `wanted` in lower case already. The whole path is searched, so a folder's name finds
  // the files below it.
  const filesNamed = (wanted: string): Entry[] =>
    files
      .filter(({ path }) => path.toLowerCase().includes(wanted))
      .map((file) => ({ ...file, name: nameOf(file.path), kind: "file" }));

  return {
    "sessions.files.list"({ sessionKey, path, search }: Params) {
      const folder = text(path);
      const wanted = text(search).toLowerCase();
      return {
        sessionKey,
        root: "/demo/workspace",
        files: files.slice(0, 3).map(({ path: workspacePath, ...file }) => ({
          ...file,
          path: `/demo/workspace/${workspacePath}`,
          workspacePath,
          name: nameOf(workspacePath),
          kind: "modified",
          missing: false,
        })),
        browser: {
          path: folder,
          ...(folder && { parentPath: folder.slice(0, Math.max(0, folder.lastIndexOf("/"))) }),
          entries: wanted ? filesNamed(wanted) : entriesIn(folder),
        },
      };
    },

    "sessions.files.download"({ path }) {
      if (!demoWorkspace.has(worded(path))) throw new Error("没有这个文件");
      return { url: downloads + encodeURIComponent(worded(path)) };
    },

    "sessions.files.get"({ path }) {
      const content = demoWorkspace.get(worded(path));
      if (content === undefined) throw new Error("演示里没有这个文件的内容");
      return { file: { content, encoding: "text" }, root: "/demo/workspace" };
    },

    "artifacts.list"({ sessionKey }) {
      // The index in this list goes out as messageSeq, so messages without attachments count too.
      const { messages } = sessionOf(realm, worded(sessionKey));
      return {
        artifacts: messages.flatMap(({ content }, messageSeq) =>
          (typeof content === "string" ? [] : content).flatMap((part) => {
            if (part.type !== "attachment") return [];
            const { artifactId, label, sizeBytes, mimeType } = part.attachment;
            const type = typeOf(mimeType, label);
            return [
              { id: artifactId, title: label, type, sizeBytes, messageSeq, download: { mode: "inline" } },
            ];
          }),
        ),
      };
    },

    async "artifacts.download"({ artifactId }) {
      const content = artifacts[worded(artifactId)];
      if (!content) throw new Error("演示里没有这个文件的内容");
      return { data: base64(await content()) };
    },
  };
}
