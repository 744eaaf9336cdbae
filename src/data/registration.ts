/** Whether this installation has an account. A flag is set while its item holds the empty text, and nothing else. */
import { Storage } from './item-store';

const DONE = 'chromiumRegistrationDone';
const EVER_DONE = 'chromiumRegistrationDoneEver';

const isSet = (flag: string) => Storage.get(flag) === '';

async function markEverDone(): Promise<void> {
  await Storage.put(EVER_DONE, '');
}

async function markDone(): Promise<void> {
  await markEverDone();
  await Storage.put(DONE, '');
}

export const Registration = {
  markEverDone,
  markDone,
  isDone: () => isSet(DONE),
  everDone: () => isSet(EVER_DONE) || isSet(DONE),
  remove: () => Storage.remove(DONE),
};
