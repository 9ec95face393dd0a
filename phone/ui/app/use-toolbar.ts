import { useEffect } from "react";
import type { ChromeHost } from "../../native.ts";
import { useOps } from "../../store/store.ts";
import { emitChrome } from "./chrome.ts";
import { type Situation, toolbarOf } from "./toolbar.ts";

/** Lets the application draw the page's buttons, where it does, and tells the page of presses on them. */
export function useToolbar(now: Situation): void {
  const { chrome, onChrome }: ChromeHost = useOps().host;
  useEffect(() => onChrome?.(emitChrome), [onChrome]);
  const toolbar = JSON.stringify(toolbarOf(now));
  useEffect(() => void chrome?.(JSON.parse(toolbar)).catch(() => {}), [chrome, toolbar]);
}
