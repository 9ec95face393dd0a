/** Watching a Bot's browser. */
export function Watch(_: { id: string; teach: boolean; onClose(): void }) {
  return null;
}
