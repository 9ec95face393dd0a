import type { Attachment } from "../model/attachments.ts";

// Files on their way from one chat's own window to another's, which may only be opening.

type Word = { chat: string; files?: readonly Attachment[] };

const waiting = new Map<string, readonly Attachment[]>();
let channel: BroadcastChannel | undefined;

function windows(): BroadcastChannel {
  channel ??= new BroadcastChannel("halvex.handing");
  return channel;
}

/** Leaves files to the window of that chat: it gets them now, or asks for them as soon as it is there. */
export function handOver(chat: string, files: readonly Attachment[]): void {
  if (files.length === 0) return;
  if (waiting.size === 0)
    windows().addEventListener("message", ({ data }: MessageEvent<Word>) => {
      if (!data.files && waiting.get(data.chat)?.length) tell(data.chat, waiting.get(data.chat)!);
      if (!data.files) waiting.set(data.chat, []);
    });
  waiting.set(chat, [...(waiting.get(chat) ?? []), ...files]);
  tell(chat, files);
}

const tell = (chat: string, files: readonly Attachment[]): void =>
  windows().postMessage({ chat, files } satisfies Word);

/** Takes what other windows leave to this one; answers what ends that. */
export function takeHanded(chat: string, take: (files: Attachment[]) => void): () => void {
  const had = new Set<string>();
  const ask = () => windows().postMessage({ chat } satisfies Word);
  const hear = ({ data }: MessageEvent<Word>) => {
    const news = data.chat === chat ? (data.files ?? []).filter(({ id }) => !had.has(id)) : [];
    for (const { id } of news) had.add(id);
    if (news.length > 0) take(news);
  };
  windows().addEventListener("message", hear);
  addEventListener("focus", ask);
  ask();
  return () => {
    windows().removeEventListener("message", hear);
    removeEventListener("focus", ask);
  };
}
