import { plainFileName } from "../../../shared/file-name.ts";
import { moment, number, type Raw, record, records, string } from "../../../shared/read.ts";

/** A file or folder in a Bot's workspace. */
export interface WorkspaceEntry {
  path: string;
  name: string;
  folder: boolean;
  size?: number;
  at?: number;
}

interface WorkspaceListing {
  entries: WorkspaceEntry[];
  /** The files that the Bot worked on. */
  recent: WorkspaceEntry[];
}

const hiddenNames = new Set(["node_modules", "__pycache__", ".DS_Store"]);
const ownFiles = /^(memory\/|(IDENTITY|USER|SOUL|AGENTS|TOOLS|HEARTBEAT|MEMORY)\.md$)/;
const most = 6;

/** Made once: the names may be thousands. */
const order = new Intl.Collator("zh-CN");

const nameOf = (path: string): string => path.slice(path.lastIndexOf("/") + 1);

export const folderOf = (path: string): string =>
  path.includes("/") ? path.slice(0, path.lastIndexOf("/")) : "";

const entryOf = (path: string, { name, size, updatedAtMs }: Raw, folder: boolean): WorkspaceEntry => ({
  path,
  name: plainFileName(string(name) || nameOf(path)),
  folder,
  size: number(size),
  at: moment(updatedAtMs),
});

/** What the gateway lists, without what is none of the person's business: hidden files and other Bots' folders. */
export function readListing(
  answer: unknown,
  bots: ReadonlySet<string>,
  searching: boolean,
): WorkspaceListing {
  const { browser, files } = record(answer);
  const kept = ({ path, name }: WorkspaceEntry) =>
    !name.startsWith(".") && !hiddenNames.has(name) && !bots.has(path.split("/")[0]!);
  const entries = records(record(browser).entries)
    .map((one) => entryOf(string(one.path), one, one.kind === "directory"))
    .filter(kept);
  const recent = records(files)
    .filter(({ missing }) => missing !== true)
    .map((one) => entryOf(string(one.workspacePath), one, false))
    .filter((one) => one.path && kept(one) && !ownFiles.test(one.path));
  const newest = (one: WorkspaceEntry, other: WorkspaceEntry) => (other.at ?? 0) - (one.at ?? 0);
  const named = (one: WorkspaceEntry, other: WorkspaceEntry) => order.compare(one.name, other.name);
  return {
    entries: entries.sort(
      (one, other) =>
        Number(other.folder) - Number(one.folder) || (searching ? newest(one, other) : named(one, other)),
    ),
    recent: recent.sort(newest).slice(0, most),
  };
}
