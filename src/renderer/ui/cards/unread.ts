/** By card: unfolds what nobody can have read yet. */
const unread = new Map<string, () => void>();

/** Something of a card is out of sight until it is unfolded; the answer ends that. */
export function noteUnread(card: string, show: () => void): () => void {
  unread.set(card, show);
  return () => void unread.delete(card);
}

/** Unfolds what these cards do not show whole, and tells whether there was any: nobody can have agreed to that. */
export function unfold(cards: readonly { id: string }[]): boolean {
  const hidden = cards.flatMap(({ id }) => unread.get(id) ?? []);
  for (const show of hidden) show();
  return hidden.length > 0;
}
