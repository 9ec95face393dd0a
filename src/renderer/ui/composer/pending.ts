import { useMemo, useState } from "react";
import type { Host } from "../../../shared/channels.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { type Attachment, bigSize, captureHint, inlineSize } from "../../app/model/attachments.ts";
import { captureFile, prepare } from "../../app/surroundings/attach.ts";

/** The files that go with a chat's next message. */
export interface Pending {
  files: readonly Attachment[];
  /** How many more are still being read. */
  coming: number;
}

const mebibyte = 1024 * 1024;
const none: Pending = { files: [], coming: 0 };

function checked(files: readonly Attachment[]): readonly Attachment[] {
  if (inlineSize(files) > 18 * mebibyte) throw new Error("图片和小文件加起来超过 18 MB 了，分几次发吧");
  if (bigSize(files) > 300 * mebibyte) throw new Error("大文件加起来超过 300 MB 了，分几次发吧");
  return files;
}

/** What waits in each chat; `tell` says why files were not taken, or takes it back. */
export function usePending(tell: (problem: string) => void) {
  const [all, setAll] = useState<Readonly<Record<string, Pending>>>({});
  const acts = useMemo(() => {
    // Two batches may come at once: each is measured with what the other has brought.
    let now: Readonly<Record<string, Pending>> = {};
    const change = (chat: string, next: (pending: Pending) => Partial<Pending>) => {
      const pending = now[chat] ?? none;
      now = { ...now, [chat]: { ...pending, ...next(pending) } };
      setAll(now);
    };
    /** Takes all of them, or none. */
    async function add(chat: string, chosen: readonly File[], origin: "file" | "paste"): Promise<void> {
      tell("");
      change(chat, ({ coming }) => ({ coming: coming + chosen.length }));
      try {
        const ready = await Promise.all(chosen.map((file) => prepare(file, origin)));
        change(chat, ({ files }) => ({ files: checked([...files, ...ready]) }));
      } catch (error) {
        tell(messageOf(error));
      }
      change(chat, ({ coming }) => ({ coming: coming - chosen.length }));
    }
    return {
      add,
      /** Lets the person mark a part of the screen; false when they did not. */
      async capture(chat: string, host: Pick<Host, "captureScreen">): Promise<boolean> {
        tell("");
        try {
          const shot = await host.captureScreen();
          if (!shot) return false;
          await add(chat, [captureFile(shot)], "file");
          if (!shot.allowed) tell(captureHint);
          return true;
        } catch (error) {
          tell(messageOf(error));
          return false;
        }
      },
      /** What another screen hands over is not measured again. */
      seed: (chat: string, seeds: readonly Attachment[]) =>
        change(chat, ({ files }) => ({ files: [...files, ...seeds] })),
      remove: (chat: string, id: string) =>
        change(chat, ({ files }) => ({ files: files.filter((file) => file.id !== id) })),
      clear: (chat: string) => change(chat, () => ({ files: [] })),
    };
  }, [tell]);
  return { of: (chat: string): Pending => all[chat] ?? none, ...acts };
}
