import { useMemo, useRef } from "react";
import type { Host } from "../../../shared/channels.ts";
import { type Attachment, bigSize, captureHint, inlineSize } from "../../app/model/attachments.ts";
import { useStore } from "../../app/store/store.ts";
import { captureFile, prepare } from "../../app/surroundings/attach.ts";
import { jpegWith } from "../../app/surroundings/pictures.ts";
import type { Acting } from "../kit/acting.ts";

const mebibyte = 1024 * 1024;
const nothing: readonly Attachment[] = [];

function checked(files: readonly Attachment[]): readonly Attachment[] {
  if (inlineSize(files) > 18 * mebibyte) throw new Error("图片和小文件加起来超过 18 MB 了，分几次发吧");
  if (bigSize(files) > 300 * mebibyte) throw new Error("大文件加起来超过 300 MB 了，分几次发吧");
  return files;
}

/** Files that are being read. */
interface Batch {
  chat: string;
  ready: Promise<Attachment[]>;
}

/** The files that wait to go with a chat's next message. */
export function useAttached(chat: string, acting: Acting) {
  const latest = useRef(acting);
  latest.current = acting;
  const [attached, { attach, host }] = useStore((state) => state.attached[chat]);
  const acts = useMemo(() => {
    const encode = jpegWith(host);
    /** Those that a message has taken along are gone from here. */
    const reading = new Set<Batch>();
    /** Takes all of them, or none. */
    async function add(chat: string, chosen: readonly File[], origin: "file" | "paste"): Promise<void> {
      attach(chat, ({ coming }) => ({ coming: coming + chosen.length }));
      const batch = { chat, ready: Promise.all(chosen.map((file) => prepare(file, origin, encode))) };
      reading.add(batch);
      await latest.current.beside(async () => {
        try {
          const ready = await batch.ready;
          if (reading.has(batch)) attach(chat, ({ files }) => ({ files: checked([...files, ...ready]) }));
        } catch (error) {
          // With the message that has taken it along it comes back.
          if (reading.has(batch)) throw error;
        } finally {
          if (reading.delete(batch)) attach(chat, ({ coming }) => ({ coming: coming - chosen.length }));
        }
      });
    }
    return {
      add,
      /** Lets the person mark a part of the screen; false when they did not. */
      async capture(chat: string, host: Pick<Host, "captureScreen">): Promise<boolean> {
        let added = false;
        const take = async () => {
          const shot = await host.captureScreen();
          if (!shot) return;
          await add(chat, [captureFile(shot)], "file");
          added = true;
          if (!shot.allowed) throw new Error(captureHint);
        };
        await latest.current.beside(take);
        return added;
      },
      /** What another screen hands over is not measured again. */
      seed: (chat: string, seeds: readonly Attachment[]) =>
        attach(chat, ({ files }) => ({ files: [...files, ...seeds] })),
      remove: (chat: string, id: string) =>
        attach(chat, ({ files }) => ({ files: files.filter((file) => file.id !== id) })),
      /** Lets all of them go with a message; answers them once the last is read, where some are still being read. */
      release(chat: string, files: readonly Attachment[]): Promise<Attachment[]> | undefined {
        const late = [...reading].filter((batch) => batch.chat === chat);
        for (const batch of late) reading.delete(batch);
        attach(chat, () => ({ files: [], coming: 0 }));
        if (late.length === 0) return undefined;
        return Promise.all(late.map(({ ready }) => ready)).then((more) => [
          ...checked([...files, ...more.flat()]),
        ]);
      },
    };
  }, [attach, host]);
  return { files: attached?.files ?? nothing, coming: attached?.coming ?? 0, ...acts };
}
