/**
 * Receives what a file holds, as if polled from a swarm, with an account that lives in a folder: each start goes on where
 * the last one was killed. Says when it begins.
 */
import { readFile } from 'node:fs/promises';
import { mivraGenerateKeyPair } from '../../src/core/account-keys';
import { fromHexToArray } from '../../src/core/encoding';
import { getOurPubKeyStrFromCache } from '../../src/core/own-identity';
import { conversationsSurroundings } from '../../src/messaging/conversations/surroundings';
import { queueAllCached, whenHandled } from '../../src/messaging/receiving/intake';
import { handOn } from '../../src/network/hand-on';
import { openAccountIn } from './account-in-folder';
import { fillPart } from './fill-part';

const [, , configDir = '', mailboxFile = ''] = process.argv;

const { seed, network, messages } = JSON.parse(await readFile(mailboxFile, 'utf8'));
await openAccountIn(configDir, network, () => mivraGenerateKeyPair(fromHexToArray(seed)));
fillPart(conversationsSurroundings, { addNotification: () => {} });

process.send?.('begins');
await queueAllCached();
await handOn(messages, getOurPubKeyStrFromCache(), {});
await whenHandled();
process.exit();
