/** For a field that doesn't take all that was typed: React alone would send the caret to its end. */
export function putText(field: HTMLInputElement | HTMLTextAreaElement, text: string): void {
  if (field.value !== text) {
    const caret = text.length - (field.value.length - (field.selectionEnd ?? 0));
    field.value = text;
    field.setSelectionRange(caret, caret);
  }
}
