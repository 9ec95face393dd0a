/** How an error reads when the link broke before the answer came: the work may be done. */
export const unheard = "没有等到回答";

export const brokeOff = (error: unknown): boolean =>
  error instanceof Error && error.message.includes(unheard);

/** How an error begins when there was no link to ask by. */
export const unlinked = "还没连上";

/** Whether the link was away when the question was to go out, or broke before the answer came. */
export const missedLink = (error: unknown): boolean =>
  brokeOff(error) || (error instanceof Error && error.message.includes(unlinked));

/** Whether nobody knows what came of it: the link broke, or the answer took too long. */
export const wentUnheard = (error: unknown): boolean =>
  error instanceof Error && /没有(等到)?回答/.test(error.message);

/** How an error begins when the cloud service gave no answer at all. */
export const unreachable = "连不上云端";

/** For `catch`: a method that an older gateway lacks has no answer. Any other failure stays one. */
export function unlessMissing(error: unknown): undefined {
  if (!/unknown method/i.test(String(error))) throw error;
}
