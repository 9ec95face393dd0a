import { useMemo, useState } from "react";
import type { Host } from "../../../shared/channels.ts";
import type { Attachment } from "../../app/model/attachments.ts";
import { prepare } from "../../app/surroundings/attach.ts";
import { jpegWith } from "../../app/surroundings/pictures.ts";

export const most = 6;

/** The files that go with the next question. */
export function useFiles(host: Pick<Host, "convert">) {
  const [files, setFiles] = useState<readonly Attachment[]>([]);
  /** Some are still being read. */
  const [coming, setComing] = useState(false);
  const acts = useMemo(() => {
    let held: readonly Attachment[] = [];
    /** What is being read; what a question has taken along is gone from here. */
    const reading = new Set<Promise<Attachment[]>>();
    const show = () => {
      setFiles(held);
      setComing(reading.size > 0);
    };
    return {
      /**
       * Takes as many as there is room for, and tells whether that was all; fails without taking any when one of them
       * can't go.
       */
      async add(chosen: readonly File[], origin: "file" | "paste"): Promise<boolean> {
        const encode = jpegWith(host);
        const batch = Promise.all(chosen.slice(0, most).map((file) => prepare(file, origin, encode)));
        reading.add(batch);
        show();
        let left = chosen.length > most;
        try {
          const ready = await batch;
          if (!reading.has(batch)) return true;
          const all = [...held, ...ready];
          left ||= all.length > most;
          held = all.slice(0, most);
        } catch (error) {
          // Whoever took it along hears of it.
          if (reading.has(batch)) throw error;
        } finally {
          reading.delete(batch);
          show();
        }
        return !left;
      },
      remove(id: string): void {
        held = held.filter((file) => file.id !== id);
        show();
      },
      /** Lets all of them go with a question; answers them once the last is read. */
      release(): Promise<readonly Attachment[]> {
        const [now, late] = [held, [...reading]];
        held = [];
        reading.clear();
        show();
        return Promise.all(late).then((more) => [...now, ...more.flat()].slice(0, most));
      },
      /** What was to be sent comes first again. */
      putBack(sent: readonly Attachment[]): void {
        held = [...sent, ...held];
        show();
      },
    };
  }, [host]);
  return { files, coming, ...acts };
}
