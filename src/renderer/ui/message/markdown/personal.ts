/** What a link does that was made for one person: looking at its page would do it for them. */
const deeds =
  /(?<![a-z])(?:unsubscri|opt-?out|confirm|respond|reply|rsvp|invit|verif|activat|accept|declin|reject|approv|reset|magic|log-?in|sign-?in)/i;
const keys = /(?:^|[-_.])(?:token|code|sig|signature|key|auth|secret|ticket|otp|jwt|hash|pass|password)$/i;
const uuid = /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/i;

/** Letters and digits in no order that a word or a date has. */
const isLot = (told: string): boolean =>
  uuid.test(told) || (told.match(/[a-z\d]{20,}/gi) ?? []).some((run) => /\d[a-z]/i.test(run));

/**
 * Whether an address may be known to one person alone, such as the one by which an invitation is declined. So may that of
 * any picture: to be `drawn`, it must not name such a deed as well.
 */
export function isPersonal(address: string, drawn = false): boolean {
  if (!/^https?:/i.test(address) || !URL.canParse(address)) return false;
  const { pathname, search, searchParams, hash } = new URL(address);
  const told = pathname + search + hash;
  const deed = deeds.test(told);
  const own = isLot(told) || [...searchParams.keys()].some((name) => keys.test(name));
  return drawn ? deed && own : deed || own;
}
