/** How an error reads when the link broke before the answer came: the work may be done. */
export const unheard = "没有等到回答";

export const wentUnheard = (error: unknown): boolean =>
  error instanceof Error && error.message.includes(unheard);
