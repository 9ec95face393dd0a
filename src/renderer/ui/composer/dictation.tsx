import type { ReactNode } from "react";
import type { Host } from "../../../shared/channels.ts";

export interface Dictation {
  on: boolean;
  stop(): void;
}

export interface DictationOptions {
  /** What stands in the field. */
  base(): string;
  write(text: string): void;
  done?(): void;
  fail(message: string): void;
}

const silent: Dictation = { on: false, stop() {} };

/** Lets what the person says flow into a field. */
export const useDictation = (_host: Host, _options: DictationOptions): Dictation => silent;
export const DictateButton = (_: { dictation: Dictation; className?: string }): ReactNode => null;
export const DictateBar = (_: { dictation: Dictation }): ReactNode => null;
