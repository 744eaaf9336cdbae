/** For an element that shows a text: tells when somebody has marked the whole of it and copied that. */
export const onCopiedByHand = (text: string, act: () => void) => ({
  onCopy: () => String(getSelection()).includes(text) && act(),
});
