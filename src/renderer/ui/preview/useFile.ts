import { useEffect, useRef, useState } from "react";
import type { PreviewSource } from "../../app/model/preview.ts";
import { gatewayBack } from "../../app/surroundings/gateway.ts";
import { usePage } from "../kit/page.ts";
import { givenBody, readBody } from "./body.ts";

const wordsOf = (error: unknown, otherwise: string): string =>
  (error instanceof Error && error.message) || otherwise;

/** The file that is shown, as soon as it has come, and what can be done with it. */
export function useFile(source: PreviewSource) {
  const { host } = usePage();
  const { name, load, save, reveal } = source;
  const [body, setBody] = useState(() => givenBody(source));
  const [problem, setProblem] = useState("");
  const [looking, setLooking] = useState(false);
  const [saving, setSaving] = useState(false);
  const bytes = useRef<Promise<string>>(undefined);

  /** The file is fetched once, unless that failed. */
  const fetchOnce = (from: NonNullable<typeof load>) => {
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
      if (!gone) setBody(read);
      else if (address) URL.revokeObjectURL(address);
    };
    let missing = !body;
    const bring = () => {
      if (!missing || !load) return;
      missing = false;
      setProblem("");
      open(load).catch((error) => {
        missing = true;
        if (!gone) setProblem(wordsOf(error, "没取到这个文件"));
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
  const quickLook = async () => {
    if (!canLook || looking) return;
    setLooking(true);
    await fetchOnce(load)
      .then((base64) => host.quickLook(name, base64))
      .catch((error) => setProblem(wordsOf(error, "打不开快速查看")));
    setLooking(false);
  };
  const saveFile = async () => {
    setSaving(true);
    await save?.().catch((error) => setProblem(wordsOf(error, "没存下来")));
    setSaving(false);
  };
  const revealFile = async () => {
    const shown = await reveal?.().catch(() => true);
    if (shown === false) setProblem("这个文件在云电脑上，先存下来再看");
  };

  return {
    body,
    problem,
    canLook,
    looking,
    saving,
    quickLook,
    save: saveFile,
    reveal: revealFile,
    /** Nothing of it can be shown after all. */
    giveUp: () => setBody({ kind: "none" }),
  };
}
