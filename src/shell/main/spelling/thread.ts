/** The program of the thread that checks words, since suggestions may take a while. */
import { type MessagePort, parentPort } from 'node:worker_threads';
import { getSystemLocale } from '../../../core/i18n';
import type { SpellingJob, SpellingReply } from './jobs';
import { createSpellChecker, findDictionaries } from './spell-checker';

const port = parentPort as MessagePort;
const reply = (message: SpellingReply) => port.postMessage(message);
console.log = (...args: unknown[]) => reply({ log: args.map(String).join(' ') });

const loading = createSpellChecker(getSystemLocale(), findDictionaries());

port.on('message', async (job: SpellingJob) => {
  const checker = await loading;
  const words = 'word' in job ? checker.suggest(job.word) : checker.findMisspelled(job.words);
  reply({ id: job.id, words });
});
