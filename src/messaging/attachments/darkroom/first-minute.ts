/**
 * A program that ends at each start can't be mended by its user, who would have to leave a room or to delete a message first. So
 * after a start that ended within its first minute nothing is decoded unasked for a while.
 */
import { DURATION } from '../../../core/constants';
import { sleepFor } from '../../../core/promises';
import { Storage } from '../../../data/item-store';

const ITEM_ID = 'isInFirstMinute';
const REST_MS = 3 * DURATION.MINUTES;

let rest: Promise<void> | undefined;

export async function beginFirstMinute(): Promise<void> {
  if (Storage.get(ITEM_ID)) {
    rest = sleepFor(REST_MS);
  }
  await Storage.put(ITEM_ID, true);
  setTimeout(endFirstMinute, DURATION.MINUTES);
}

export const endFirstMinute = (): Promise<void> => Storage.remove(ITEM_ID);

export const whenRested = async (): Promise<void> => rest;
