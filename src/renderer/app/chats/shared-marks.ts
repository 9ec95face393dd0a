import { record } from "../../../shared/read.ts";

/** Of what the gateway keeps for all of a person's devices: the marks that are on, by line. */
export const marksIn = (value: unknown) =>
  Object.entries(record(value)).flatMap(([line, raw]) => {
    const mark = record(raw);
    return mark.on === true ? [{ line, mark }] : [];
  });
