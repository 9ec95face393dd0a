/** What screens of one page tell each other about a chat. */
interface PageEvents {
  /** The chat that is open was chosen once more. */
  "halvex:again": { bot: string };
  /** A text stands in the chat's draft that the person is to finish. */
  "halvex:begun": { bot: string };
  /** Files were dropped on the chat. */
  "halvex:drop-files": { bot: string; files: File[] };
  /** Selected text is to be quoted in the chat's draft. */
  "halvex:quote": { bot: string; text: string };
}

export function tellPage<K extends keyof PageEvents>(name: K, detail: PageEvents[K]): void {
  window.dispatchEvent(new CustomEvent(name, { detail }));
}

/** Answers the function that stops listening. */
export function hearPage<K extends keyof PageEvents>(
  name: K,
  listener: (detail: PageEvents[K]) => void,
): () => void {
  const hear = (event: Event) => listener((event as CustomEvent<PageEvents[K]>).detail);
  window.addEventListener(name, hear);
  return () => window.removeEventListener(name, hear);
}
