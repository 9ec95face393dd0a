/** Lists the keys of the main window. */
export function Shortcuts(_: { onClose(): void }) {
  return null;
}
