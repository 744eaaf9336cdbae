/** Answers what windows ask about words. The dictionaries are loaded with the first question. */
import { Worker } from 'node:worker_threads';
import type { MessageHandlers } from '../shell';
import type { SpellingJob, SpellingReply } from './jobs';

type Question = { readonly words: readonly string[] } | { readonly word: string };

export function answerSpellingMessages(messages: MessageHandlers): void {
  const waiting = new Map<number, (words: string[]) => void>();
  let thread: Worker | undefined;
  let hasFailed = false;
  let lastId = 0;

  function start(): Worker {
    const worker = new Worker(new URL('spelling.mjs', import.meta.url));
    worker.unref();
    worker.on('message', (reply: SpellingReply) => {
      if ('log' in reply) {
        console.log(reply.log);
        return;
      }
      waiting.get(reply.id)?.([...reply.words]);
      waiting.delete(reply.id);
    });
    // As for a broken dictionary: nothing is misspelled then.
    worker.on('error', error => {
      console.error('Spell checking failed:', error);
      hasFailed = true;
      for (const answer of waiting.values()) {
        answer([]);
      }
      waiting.clear();
    });
    return worker;
  }

  async function ask(question: Question): Promise<string[]> {
    if (hasFailed) {
      return [];
    }
    thread ??= start();
    lastId += 1;
    const id = lastId;
    return new Promise(resolve => {
      waiting.set(id, resolve);
      thread?.postMessage({ id, ...question } satisfies SpellingJob);
    });
  }

  messages.onRequest('findMisspelled', (_window, words) => ask({ words }));
  messages.onRequest('suggestSpellings', (_window, word) => ask({ word }));
}
