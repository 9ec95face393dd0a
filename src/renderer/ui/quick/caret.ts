/** Changes a field's text and leaves the caret where the person has put it, unless that was the end. */
export function keepCaret(field: HTMLTextAreaElement | null, change: () => void): void {
  const { value = "", selectionStart = 0, selectionEnd = 0 } = field ?? {};
  change();
  if (field && selectionEnd < value.length && field.value.startsWith(value.slice(0, selectionEnd)))
    field.setSelectionRange(selectionStart, selectionEnd);
}
