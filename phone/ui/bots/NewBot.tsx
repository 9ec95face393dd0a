/** Making a Bot. */
export function NewBot(_: { onClose(): void }) {
  return null;
}
