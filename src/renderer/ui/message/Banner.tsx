/** The state of the connection, above the messages; nothing while all is well. */
export function Banner() {
  return null;
}
