/** The apps that Bots may use. */
export function Apps(_: { start?: string; onClose(): void }) {
  return null;
}
