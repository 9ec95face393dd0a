import { useEffect, useState } from "react";
import type { SheetBody } from "./body.ts";
import { steady, type Table } from "./columns.ts";

/** The first rows of a sheet, and soon all of them; its columns stay as wide as they were. */
export function useWhole(sheet: SheetBody | undefined, onFailure: () => void): Table | undefined {
  const [whole, setWhole] = useState<{ of: SheetBody; table: Table }>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for a sheet
  useEffect(() => {
    if (!sheet?.whole) return;
    const { table: first } = sheet;
    let gone = false;
    const read = async () => {
      for await (const table of sheet.whole!()) {
        if (gone) return;
        setWhole({ of: sheet, table: { ...table, widths: steady(first.widths, table.widths) } });
      }
    };
    const idle = requestIdleCallback(() => read().catch(() => !gone && onFailure()), { timeout: 500 });
    return () => {
      gone = true;
      cancelIdleCallback(idle);
    };
  }, [sheet]);
  return whole && whole.of === sheet ? whole.table : sheet?.table;
}
