/** How an error reads when the link broke before the answer came: the work may be done. */
export const unheard = "没有等到回答";

export const brokeOff = (error: unknown): boolean =>
  error instanceof Error && error.message.includes(unheard);

/** Whether nobody knows what came of it: the link broke, or the answer took too long. */
export const wentUnheard = (error: unknown): boolean =>
  error instanceof Error && /没有(等到)?回答/.test(error.message);
