import type { ClipboardEvent, DragEvent } from "react";
import type { Host } from "../../../shared/channels.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { captureHint } from "../../app/model/attachments.ts";
import { captureFile } from "../../app/surroundings/attach.ts";

/** The ways by which files come into the panel. */
export function intake(
  host: Host,
  add: (files: readonly File[], origin: "file" | "paste") => Promise<void>,
  tell: (problem: string) => void,
) {
  const fail = (error: unknown) => tell(messageOf(error));
  const capture = async () => {
    tell("");
    try {
      const picture = await host.captureScreen();
      if (!picture) return;
      await add([captureFile(picture)], "file");
      if (!picture.allowed) tell(captureHint);
    } catch (error) {
      fail(error);
    }
  };
  const onPaste = (event: ClipboardEvent) => {
    const pasted = [...event.clipboardData.files];
    if (pasted.length === 0) return;
    event.preventDefault();
    add(pasted, "paste").catch(fail);
  };
  const onDrop = (event: DragEvent) => {
    event.preventDefault();
    const dropped = [...event.dataTransfer.files];
    if (dropped.length > 0) add(dropped, "file").catch(fail);
  };
  return { capture, onPaste, onDrop };
}
