/** Whether a key event belongs to the input method: then it neither sends nor chooses nor closes. */
export function composing(event: {
  isComposing?: boolean;
  keyCode: number;
  nativeEvent?: { isComposing: boolean };
}): boolean {
  return event.isComposing === true || event.nativeEvent?.isComposing === true || event.keyCode === 229;
}

/** Letters, and what is pasted. */
export const writes = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean =>
  ctrlKey || metaKey ? key.toLowerCase() === "v" : key.length === 1 && key !== " " && !altKey;
