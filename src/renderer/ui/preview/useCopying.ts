/*
 * Builds the text of a range of cells step by step, writes it to the clipboard, and holds the
 * outcome in state until a timer clears it.
 */
import { useEffect, useState } from "react";
import { type Corners, copiedText } from "./cells.ts";
import type { Table } from "./columns.ts";
import { inSteps } from "./in-steps.ts";

const toldMs = 1200;

/** Copies a range of the table, and tells for a moment what came of it. */
export function useCopying(table: Table) {
  const [copied, setCopied] = useState<"copied" | "failed">();
  useEffect(() => {
    // Changing from one outcome to the other starts the time anew; the same outcome again leaves
    // the first timer running, as the state stays equal.
    if (!copied) return;
    const timer = setTimeout(() => setCopied(undefined), toldMs);
    return () => clearTimeout(timer);
  }, [copied]);
  const copy = (corners: Corners) => {
    const text = new Promise<string>((done, fail) => inSteps(copiedText(table, corners), done, fail));
    text
      .then((text) => navigator.clipboard.writeText(text))
      .then(
        () => setCopied("copied"),
        () => setCopied("failed"),
      );
  };
  return [copied, copy] as const;
}
