import { parseSetup } from "../../../shared/setup.ts";

/**
 * Whether what the person typed is a code to join with; anything else names a cloud computer. One that has run out is
 * one as well, so that they are told.
 */
export const isCode = (text: string): boolean =>
  /^(?:hx1:|(?:halvexbot|vezuzido|[a-z]{2}-pair):\/\/)/i.test(text) || parseSetup(text, 0) !== null;
