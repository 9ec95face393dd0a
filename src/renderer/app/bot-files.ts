import type { Host } from "../../shared/channels.ts";
import { record, string } from "../../shared/read.ts";
import { unlessDone } from "./see-through.ts";

type Gateway = Pick<Host, "call">;

interface BotFile {
  content: string;
  /** Names this very content; empty when the gateway gave none. */
  hash: string;
  missing: boolean;
}

/** A file of a Bot's workspace; a missing one is empty. */
export async function readFile(host: Gateway, agentId: string, name: string): Promise<BotFile> {
  const file = record(record(await host.call("agents.files.get", { agentId, name })).file);
  const missing = file.missing === true;
  return { content: missing ? "" : string(file.content), hash: string(file.hash), missing };
}

/** Rewrites such a file and answers its new text; the gateway refuses when the file changed meanwhile. */
export async function setFile(
  host: Gateway,
  agentId: string,
  name: string,
  next: (current: string) => string,
): Promise<string> {
  const { content: current, hash, missing } = await readFile(host, agentId, name);
  const content = next(current);
  const expected = hash ? { expectedHash: hash } : missing && ({ expectedMissing: true } as const);
  await unlessDone<unknown>(
    () => host.call("agents.files.set", { agentId, name, content, ...expected }),
    async () => content !== current && (await readFile(host, agentId, name)).content === content,
  );
  return content;
}
