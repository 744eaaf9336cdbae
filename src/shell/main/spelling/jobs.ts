/** What the main process asks of the thread that checks words. */
export type SpellingJob =
  | { readonly id: number; readonly words: readonly string[] }
  | { readonly id: number; readonly word: string };

/** For the log, or the answer to a job. */
export type SpellingReply =
  { readonly log: string } | { readonly id: number; readonly words: readonly string[] };
