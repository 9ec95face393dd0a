/** Making a room. */
export function NewRoom(_: { first?: string; onClose(): void }) {
  return null;
}
