import type { Approval } from "../../../shared/records.ts";

/** The card can be allowed for the rest of a turn: it asks for nothing but a yes, and names no applications. */
export const turnable = ({ mustAsk, candidates, form, access }: Approval): boolean =>
  !(mustAsk || candidates || form || access);

/** Cards of one kind are allowed together. */
export const grantKind = ({ exec, category, app, command }: Approval): string =>
  exec ? "exec" : category === "screen" && app ? `screen|${app.toLowerCase()}` : command;
