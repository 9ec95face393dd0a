import { useState } from "react";
import type { ChatLine } from "../../app/model/lines.ts";
import { createRows, type Row, type Setting } from "./rows.ts";

export type { Row } from "./rows.ts";

/** Lines as rows: what stands around each, and what the person can still do with it. */
export function useRows(lines: readonly ChatLine[], setting: Setting): Row[] {
  const [make] = useState(createRows);
  return make(lines, setting);
}
