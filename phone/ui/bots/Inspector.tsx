/** What a Bot or a room is. */
export function Inspector(_: { id: string; page?: "files"; onClose(): void }) {
  return null;
}
