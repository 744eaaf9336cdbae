/** Reads the file that says which network this copy of the program belongs to. */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { NetworkFile } from '../core/network-file';
import { getAppRootPath } from './paths';

export function readNetworkFile(): NetworkFile {
  const file = process.env.MIVRA_NETWORK || path.join(getAppRootPath(), 'config', 'network.json');
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch (error) {
    throw new Error(`Could not read the network file ${file}`, { cause: error });
  }
}
