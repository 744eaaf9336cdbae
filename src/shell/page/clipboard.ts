/** The system's clipboard, for pages. */
export const clipboard = {
  writeText: (text: string): Promise<void> => navigator.clipboard.writeText(text),
  readText: (): Promise<string> => navigator.clipboard.readText(),
};
