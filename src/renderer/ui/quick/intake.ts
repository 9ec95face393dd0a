/*
 * Turns a screenshot, a paste or a drop into files and hands them to `add`. A paste or drop goes
 * by way of `take`, which speaks up when `add` answers false; a capture calls `add` itself and
 * leaves that answer alone.
 */
import type { ClipboardEvent, DragEvent } from "react";
import type { Host } from "../../../shared/channels.ts";
import { captureHint } from "../../app/model/attachments.ts";
import { captureFile } from "../../app/surroundings/attach.ts";
import type { Acting } from "../kit/acting.ts";
import { most } from "./attached.ts";

/** The ways by which files come into the panel. */
export function intake(
  host: Host,
  add: (files: readonly File[], origin: "file" | "paste") => Promise<boolean>,
  { beside, tell }: Acting,
) {
  const take = (files: readonly File[], origin: "file" | "paste") =>
    beside(
      () => add(files, origin),
      (all) => all || tell(`一次最多带 ${most} 个文件，多出来的没放进来`),
    );
  const capture = () =>
    beside(async () => {
      const picture = await host.captureScreen();
      if (!picture) return;
      // Handed over before `allowed` is looked at, so the error with the hint doesn't keep the
      // picture out.
      await add([captureFile(picture)], "file");
      if (!picture.allowed) throw new Error(captureHint);
    });
  const onPaste = (event: ClipboardEvent) => {
    const { clipboardData: data } = event;
    const pasted = [...data.files];
    // Office programs put a picture beside the text that is copied.
    if (pasted.length === 0 || (data.getData("text/plain") && data.types.includes("text/html"))) return;
    // Only once the files are to be taken: a paste that returned above keeps its default and goes
    // in as text.
    event.preventDefault();
    void take(pasted, "paste");
  };
  const onDrop = (event: DragEvent) => {
    event.preventDefault();
    const dropped = [...event.dataTransfer.files];
    if (dropped.length > 0) void take(dropped, "file");
  };
  return { capture, onPaste, onDrop };
}
