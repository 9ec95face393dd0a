/** Joining a gateway. */
export function Connect(_: object) {
  return null;
}
