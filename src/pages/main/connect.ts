/** Follows whether the machine has a network, and takes up what an outage or the last start left behind. */
import { log } from '../../core/log';
import { Registration } from '../../data/registration';
import { queueAllCached } from '../../messaging/receiving/intake';
import { install } from '../globals';

export async function connect(): Promise<void> {
  log.info('connect');
  if (!Registration.everDone()) {
    return;
  }
  await queueAllCached();
  install({ isOnline: true });
}
