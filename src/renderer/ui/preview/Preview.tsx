import type { ReactNode } from "react";
import type { PreviewSource } from "../../app/model/preview.ts";

export interface PreviewProps {
  source: PreviewSource;
  onClose(): void;
}

/** A file or a table, over the window. */
export const Preview = (_: PreviewProps): ReactNode => null;
