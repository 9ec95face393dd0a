/*
 * Loads a file through its source, turns the bytes into a body to show, and offers to save it,
 * reveal it or open it in quick look. An effect on mount starts the load unless the source already
 * gave a body, and a failed load is tried again when gatewayBack fires. Showing and quick look
 * share one promise of the bytes.
 */
import { useEffect, useRef, useState } from "react";
import type { PreviewSource } from "../../app/model/preview.ts";
import { gatewayBack } from "../../app/surroundings/gateway.ts";
import { useActing } from "../kit/acting.ts";
import { usePage } from "../kit/page.ts";
import { givenBody, readBody } from "./body.ts";

/** The file that is shown, as soon as it has come, and what can be done with it. */
export function useFile(source: PreviewSource) {
  const { host } = usePage();
  const { name, load, save, reveal } = source;
  const [body, setBody] = useState(() => givenBody(source));
  const [missed, setMissed] = useState("");
  const looking = useActing();
  const saving = useActing();
  const bytes = useRef<Promise<string>>(undefined);

  /** The file is fetched once, unless that failed. */
  const fetchOnce = (from: NonNullable<typeof load>) => {
    // A later caller joins the load that is running or done. A failure empties the ref before it
    // is passed on, so the next call loads afresh instead of getting the old rejection.
    bytes.current ??= from().catch((error) => {
      bytes.current = undefined;
      throw error;
    });
    return bytes.current;
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for a source
  useEffect(() => {
    let gone = false;
    let address: string | undefined;
    const open = async (from: NonNullable<typeof load>) => {
      const read = await readBody(name, await fetchOnce(from), host);
      if (read.kind === "pdf") address = read.address;
      // After an unmount the cleanup has already run without knowing this address, so a late PDF
      // gives it back here.
      if (!gone) setBody(read);
      else if (address) URL.revokeObjectURL(address);
    };
    // True only while a body is wanted and no load runs. It is cleared before loading, so a retry
    // signal in the meantime starts no second load.
    let missing = !body;
    const bring = () => {
      if (!missing || !load) return;
      missing = false;
      setMissed("");
      open(load).catch((error) => {
        missing = true;
        if (!gone) setMissed((error instanceof Error && error.message) || "没取到这个文件");
      });
    };
    bring();
    const endRetries = gatewayBack.subscribe(bring);
    return () => {
      gone = true;
      endRetries();
      if (address) URL.revokeObjectURL(address);
    };
  }, []);

  const canLook = host.kind === "desktop" && /mac/i.test(navigator.userAgent) && load !== undefined;
  const quickLook = () =>
    canLook &&
    looking.act("look", async () => host.quickLook(name, await fetchOnce(load)), undefined, "没打开");

  return {
    body,
    /** Stands in the file's place. */
    problem: missed,
    /** Stands beside it. */
    undone: saving.problem || looking.problem || looking.note,
    canLook,
    looking: looking.busy !== "",
    saving: saving.busy !== "",
    quickLook,
    save: save && (() => saving.act("save", save, undefined, "没存下来")),
    reveal:
      reveal &&
      (() =>
        looking.act("reveal", reveal, (shown) => {
          if (!shown) looking.tell("这个文件在云电脑上，先存下来再看");
        })),
    /** Nothing of it can be shown after all. */
    giveUp: () => setBody({ kind: "none" }),
  };
}
