/** What the messenger begins with once the inbox shows. */
import { log } from '../core/log';
import { Data } from '../data/data';
import { getSwarmPollingInstance } from '../network/polling';
import { getMessageQueue } from './sending/message-queue';

/** Each is started without waiting for the one before it, and none keeps another from its work. */
const START_UP_TASKS: Readonly<Record<string, () => Promise<unknown>>> = {
  'send what is pending': () => getMessageQueue().processAllPending(),
  'make a key for files': Data.generateAttachmentKeyIfEmpty,
  'poll the swarm': () => getSwarmPollingInstance().start(),
};

export function doAppStartUp(): void {
  for (const [name, run] of Object.entries(START_UP_TASKS)) {
    run().catch(error => log.error(`Start-up task "${name}" failed:`, error));
  }
}
