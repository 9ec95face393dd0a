import type { ClipboardEvent, DragEvent } from "react";
import type { Host } from "../../../shared/channels.ts";
import { messageOf } from "../../../shared/scrub.ts";
import { captureHint } from "../../app/model/attachments.ts";
import { captureFile } from "../../app/surroundings/attach.ts";
import { most } from "./attached.ts";

/** The ways by which files come into the panel. */
export function intake(
  host: Host,
  add: (files: readonly File[], origin: "file" | "paste") => Promise<boolean>,
  tell: (problem: string) => void,
) {
  const fail = (error: unknown) => tell(messageOf(error));
  const take = async (files: readonly File[], origin: "file" | "paste") => {
    if (!(await add(files, origin))) tell(`一次最多带 ${most} 个文件，多出来的没放进来`);
  };
  const capture = async () => {
    tell("");
    try {
      const picture = await host.captureScreen();
      if (!picture) return;
      await take([captureFile(picture)], "file");
      if (!picture.allowed) tell(captureHint);
    } catch (error) {
      fail(error);
    }
  };
  const onPaste = (event: ClipboardEvent) => {
    const { clipboardData: data } = event;
    const pasted = [...data.files];
    // Office programs put a picture beside the text that is copied.
    if (pasted.length === 0 || (data.getData("text/plain") && data.types.includes("text/html"))) return;
    event.preventDefault();
    take(pasted, "paste").catch(fail);
  };
  const onDrop = (event: DragEvent) => {
    event.preventDefault();
    const dropped = [...event.dataTransfer.files];
    if (dropped.length > 0) take(dropped, "file").catch(fail);
  };
  return { capture, onPaste, onDrop };
}
