// Files: what comes in with messages, what Bots deliver, and a Bot's folder.

interface ArtifactRow {
  id: string;
  title: string;
  type: string;
  mimeType?: string;
  sizeBytes?: number;
  messageSeq?: number;
  /** "unsupported" can't be saved. */
  download?: { mode: "unsupported" | (string & {}) };
}

interface FolderEntry {
  /** From the Bot's folder on. */
  path: string;
  name: string;
  kind: "directory" | "file";
  size?: number;
  updatedAtMs?: number;
}

/** A file that changed lately. */
interface ChangedFile {
  workspacePath: string;
  name: string;
  missing?: boolean;
  size?: number;
  updatedAtMs?: number;
}

export interface FileMethods {
  /** Chunks hold 8 MiB each unless `chunkBytes` is less. */
  "halvex.upload.start": (params: { name: string; size: number; mimeType?: string }) => {
    id: string;
    chunkBytes?: number;
  };
  /** One after another, from index 0; `data` is base64. */
  "halvex.upload.chunk": (params: { id: string; index: number; data: string }) => void;
  /** Answers "media://inbound/<name>", which a message names in a line "[media attached: <ref> (<type>)]". */
  "halvex.upload.finish": (params: { id: string }) => { ref: string };

  "artifacts.list": (params: { sessionKey: string; messageRole?: "assistant" }) => {
    artifacts: readonly ArtifactRow[];
  };
  /** The file in base64, or an address: "/…" on the gateway's host, http(s) for the browser. */
  "artifacts.download": (params: { sessionKey: string; artifactId: string }) => {
    data?: string;
    url?: string;
  };

  "sessions.files.list": (params: {
    sessionKey: string;
    agentId: string;
    path?: string;
    search?: string;
  }) => { browser: { entries: readonly FolderEntry[] }; files: readonly ChangedFile[] };
  /** An address "/…" on the gateway's host. When it fails, "sessions.files.get" is asked. */
  "sessions.files.download": (params: { sessionKey: string; path: string }) => { url: string };
  /** `root` is the folder on the gateway's disk. */
  "sessions.files.get": (params: { sessionKey: string; path: string }) => {
    file: { content: string; encoding?: "base64" | "text" };
    root: string;
  };
}
