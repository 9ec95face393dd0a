import { useMemo, useState } from "react";
import type { Host } from "../../../shared/channels.ts";
import type { Attachment } from "../../app/model/attachments.ts";
import { prepare } from "../../app/surroundings/attach.ts";
import { jpegWith } from "../../app/surroundings/pictures.ts";

const most = 6;

/** The files that go with the next question. */
export function useFiles(host: Pick<Host, "convert">) {
  const [files, setFiles] = useState<readonly Attachment[]>([]);
  /** Batches that are still being read. */
  const [reading, setReading] = useState(0);
  const acts = useMemo(
    () => ({
      /** Takes as many as there is room for; fails without taking any when one of them can't go. */
      async add(chosen: readonly File[], origin: "file" | "paste"): Promise<void> {
        setReading((count) => count + 1);
        const encode = jpegWith(host);
        try {
          const ready = await Promise.all(chosen.slice(0, most).map((file) => prepare(file, origin, encode)));
          setFiles((files) => [...files, ...ready].slice(0, most));
        } finally {
          setReading((count) => count - 1);
        }
      },
      remove: (id: string) => setFiles((files) => files.filter((file) => file.id !== id)),
      clear: () => setFiles([]),
      /** What was to be sent comes first again. */
      putBack: (sent: readonly Attachment[]) => setFiles((files) => [...sent, ...files]),
    }),
    [host],
  );
  return { files, reading: reading > 0, ...acts };
}
