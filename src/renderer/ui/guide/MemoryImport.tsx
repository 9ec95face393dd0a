import type { ReactNode } from "react";
import { SoonSheet } from "../kit/Soon.tsx";

export interface MemoryImportProps {
  onClose(): void;
  /** The memories are on their way to this Bot. */
  onSent(bot: string): void;
}

export const MemoryImport = ({ onClose }: MemoryImportProps): ReactNode => (
  <SoonSheet title="导入记忆" onClose={onClose} />
);
