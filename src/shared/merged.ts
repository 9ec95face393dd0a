import { isRecord, type Raw, record } from "./read.ts";

/**
 * Lays a merge patch over a record: null takes a member away, records merge, everything else replaces, and so does
 * whatever stands at one of the paths (as "mcp.servers").
 */
export function merged(before: Raw, change: Raw, replaced: readonly unknown[] = [], path = ""): Raw {
  const next = new Map(Object.entries(before));
  for (const [name, value] of Object.entries(change)) {
    const at = path + name;
    if (value === null) next.delete(name);
    else if (!isRecord(value) || replaced.includes(at)) next.set(name, value);
    else next.set(name, merged(record(next.get(name)), value, replaced, `${at}.`));
  }
  return Object.fromEntries(next);
}
