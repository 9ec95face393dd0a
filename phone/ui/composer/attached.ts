import type { Attachment } from "../../../src/renderer/app/model/attachments.ts";
import { chunkBase64, prepare } from "../../../src/renderer/app/surroundings/attach.ts";
import { useActing } from "../../../src/renderer/ui/kit/acting.ts";
import { useStore } from "../../store/store.ts";

const most = 18 * 1024 * 1024;
const noFiles: readonly Attachment[] = [];

/** The files that wait to go with a chat's next message. */
export function useAttached(chat: string) {
  const [{ files, coming }, { attach, expectFiles }] = useStore((state) => ({
    files: state.files[chat] ?? noFiles,
    coming: state.coming[chat] ?? 0,
  }));
  const { problem, note, beside, tell } = useActing();
  const add = async (chosen: readonly File[], origin: "file" | "paste") => {
    expectFiles(chat, chosen.length);
    await beside(async () => {
      const ready = await readFiles(chosen, origin);
      attach(chat, (waiting) => together(waiting, ready));
    });
    expectFiles(chat, -chosen.length);
  };
  return {
    files,
    /** How many are still being read. */
    coming,
    problem,
    note,
    tell,
    add,
    remove: (id: string) => attach(chat, (waiting) => waiting.filter((file) => file.id !== id)),
    clear: () => attach(chat, () => noFiles),
  };
}

/** Makes files ready to travel in a message; fails with a message for the person. */
async function readFiles(chosen: readonly File[], origin: "file" | "paste"): Promise<Attachment[]> {
  const large = chosen.find(({ type, size }) => !type.startsWith("image/") && size > most);
  if (large) throw new Error(`「${large.name}」超过 18 MB 了，手机上发不了，到电脑上发`);
  return Promise.all(
    chosen.map(async (file) => {
      const ready = await prepare(file, origin);
      const { blob, ...rest } = ready;
      return blob ? { ...rest, content: await chunkBase64(blob, 0, blob.size) } : ready;
    }),
  );
}

/** What waits already and what has come, unless that is more than a message can carry. */
function together(files: readonly Attachment[], more: readonly Attachment[]): readonly Attachment[] {
  const all = [...files, ...more];
  if (all.reduce((sum, { size }) => sum + size, 0) > most)
    throw new Error("附件加起来超过 18 MB 了，分几次发吧");
  return all;
}
