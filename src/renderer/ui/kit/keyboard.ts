/** Whether a key event belongs to the input method: then it neither sends nor chooses nor closes. */
export function composing(event: {
  isComposing?: boolean;
  keyCode: number;
  nativeEvent?: { isComposing: boolean };
}): boolean {
  return event.isComposing === true || event.nativeEvent?.isComposing === true || event.keyCode === 229;
}

/** Hears Escape wherever the focus is, unless the input method or somebody else has taken it; the answer ends that. */
export function hearEscape(run: (event: KeyboardEvent) => void): () => void {
  const hear = (event: KeyboardEvent) => {
    if (event.key === "Escape" && !event.defaultPrevented && !composing(event)) run(event);
  };
  addEventListener("keydown", hear);
  return () => removeEventListener("keydown", hear);
}

/** Letters, and what is pasted. */
export const writes = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean =>
  ctrlKey || metaKey ? key.toLowerCase() === "v" : key.length === 1 && key !== " " && !altKey;

const mac = /mac/i.test(globalThis.navigator?.platform ?? "");
const names: Record<string, string> = { "⌘": "Ctrl", "⌃": "Ctrl", "⇧": "Shift", "⌥": "Alt", "↩": "Enter" };

/** A text in which the keys of a Mac stand, with the names that they have on the system in use. */
export const systemKeys = (text: string, asOnMac = mac): string =>
  asOnMac
    ? text
    : text
        .replace(/([⌘⌃⇧⌥])(?: ?(?=空格)|(?=\S))/g, (_, key: string) => `${names[key]}+`)
        .replace(/[⌘⌃⇧⌥↩]/g, (key) => names[key]!);
