/**
 * Swarm polling, the receiving side's main loop: fetches what is new for our account and our closed groups and hands it
 * to the receive pipeline. A message counts as received only when the pipeline has it in its cache.
 */
import { DURATION, SWARM_POLLING_TIMEOUT } from '../core/constants';
import { fromBase64ToArray } from '../core/encoding';
import { log } from '../core/log';
import { getOurPubKeyFromCache } from '../core/own-identity';
import { perfEnd, perfStart } from '../core/perf';
import { PubKey } from '../core/pubkey';
import { retry } from '../core/retry';
import { OstrelService } from '../core/schema';
import { ERROR_CODE_NO_CONNECT } from './guards';
import { getHasSeenHF170, getHasSeenHF180 } from './hard-forks';
import { pickRandom } from './random';
import { ed25519Str, type Snode } from './snode';
import { showIsOnline } from './status-view';
import { type RetrievedMessage, retrieveNextMessages } from './storage-calls';
import { handleRequest, networkStore, polledConversations } from './surroundings';
import { getSwarmFor } from './swarms';

/** A reply this long was probably cut: the rest is fetched at the next tick. */
const FULL_REPLY = 95;

interface GroupPollingEntry {
  readonly pubkey: PubKey;
  /** By the local clock; 0 for a group never polled. */
  lastPolledTimestamp: number;
}

/** The page's one poller. */
let swarmPolling: SwarmPolling | undefined;

export function getSwarmPollingInstance(): SwarmPolling {
  swarmPolling ??= new SwarmPolling();
  return swarmPolling;
}

export class SwarmPolling {
  private groupPolling: GroupPollingEntry[] = [];
  /** By node, polled id and namespace; spares the database a question at every tick. */
  private readonly lastHashes = new Map<string, string>();
  /** The member of each id's swarm that was polled last, and whether it answered. */
  private readonly lastNodes = new Map<string, { ed25519: string; answered: boolean }>();
  private runningTick: Promise<void> | undefined;
  private nextTick: ReturnType<typeof setTimeout> | undefined;
  private isStarted = false;

  /** Begins to poll. When polling has begun already, it only takes over new groups. */
  async start(waitForFirstPoll = false): Promise<void> {
    this.loadGroupIds();
    if (!this.isStarted) {
      this.isStarted = true;
      void this.keepPolling();
    }
    if (waitForFirstPoll) {
      await this.pollForAllKeys();
    }
  }

  stop(): void {
    this.isStarted = false;
    clearTimeout(this.nextTick);
  }

  addGroupId(pubkey: PubKey): void {
    if (this.groupPolling.some(group => group.pubkey.isEqual(pubkey))) {
      return;
    }
    log.info('Swarm addGroupId: adding pubkey to polling', pubkey.key);
    this.groupPolling.push({ pubkey, lastPolledTimestamp: 0 });
  }

  removePubkey(pk: PubKey | string): void {
    const pubkey = PubKey.cast(pk);
    log.info('Swarm removePubkey: removing pubkey from polling', pubkey.key);
    this.groupPolling = this.groupPolling.filter(group => !pubkey.isEqual(group.pubkey));
  }

  /** One tick: our account always, each closed group when it is due. Joins a tick that runs already. */
  pollForAllKeys(): Promise<void> {
    this.runningTick ??= this.tick().finally(() => {
      this.runningTick = undefined;
    });
    return this.runningTick;
  }

  private async keepPolling(): Promise<void> {
    try {
      await this.pollForAllKeys();
    } catch (error) {
      log.info('pollForAllKeys exception: ', error);
    }
    if (this.isStarted) {
      clearTimeout(this.nextTick);
      this.nextTick = setTimeout(() => this.keepPolling(), SWARM_POLLING_TIMEOUT.ACTIVE);
    }
  }

  private async tick(): Promise<void> {
    if (globalThis.getGlobalOnlineStatus?.() === false) {
      log.error('pollForAllKeys: offline');
      showIsOnline(false);
      return;
    }
    const ourId = getOurPubKeyFromCache();
    const dueGroups = this.findDueGroups(Date.now());
    const polls = await Promise.allSettled([
      this.pollOnceForKey(ourId, false, 0),
      ...dueGroups.map(pubkey => this.pollGroup(pubkey)),
    ]);
    // All have ended, so the next tick never polls an id whose messages are still being handed on.
    const failed = polls.find(poll => poll.status === 'rejected');
    if (failed) {
      throw failed.reason;
    }
  }

  private findDueGroups(now: number): PubKey[] {
    return this.groupPolling
      .filter(({ pubkey, lastPolledTimestamp }) => {
        const interval = getPollingTimeout(pubkey, now);
        const gap = now - lastPolledTimestamp;
        const name = polledConversations.get().get(pubkey.key)?.idForLogging() ?? pubkey.key;
        const isDue = gap >= interval;
        log.info(
          `${isDue ? 'Polling' : 'Not polling'} for ${name}; timeout: ${interval} ; diff: ${gap}`,
        );
        return isDue;
      })
      .map(group => group.pubkey);
  }

  private async pollGroup(pubkey: PubKey): Promise<void> {
    const namespaces = await getClosedGroupNamespaces();
    await Promise.all(namespaces.map(namespace => this.pollOnceForKey(pubkey, true, namespace)));
  }

  /** Asks one member of the id's swarm. */
  private async pollOnceForKey(
    pubkey: PubKey,
    isGroup: boolean,
    namespace: number | undefined,
  ): Promise<void> {
    const node = this.chooseNode(pubkey.key, await getSwarmFor(pubkey.key));
    const messages = node && (await this.pollNodeForKey(node, pubkey.key, namespace));
    if (isGroup) {
      this.noteGroupPoll(pubkey, messages);
    }
    if (!messages || messages.length === 0) {
      return;
    }
    const safe = await handOn(messages, pubkey.key, isGroup ? { conversationId: pubkey.key } : {});
    const last = safe.at(-1);
    if (last) {
      await this.updateLastHash(node.pubkey_ed25519, pubkey.key, namespace, last);
    }
  }

  /** The node that answered last, for it knows our last hash. After a failure, another member's turn comes. */
  private chooseNode(id: string, swarm: readonly Snode[]): Snode | undefined {
    const last = this.lastNodes.get(id);
    const lastNode = swarm.find(node => node.pubkey_ed25519 === last?.ed25519);
    if (lastNode && last?.answered) {
      return lastNode;
    }
    return pickRandom(swarm.filter(node => node !== lastNode)) ?? lastNode;
  }

  /** Gives nothing when the node failed twice. */
  private async pollNodeForKey(
    node: Snode,
    id: string,
    namespace: number | undefined,
  ): Promise<RetrievedMessage[] | undefined> {
    const ed25519 = node.pubkey_ed25519;
    const attempt = async () =>
      retrieveNextMessages(node, await this.getLastHash(ed25519, id, namespace), id, namespace);
    try {
      const messages = await retry(attempt, {
        retries: 1,
        minTimeoutMs: 100,
        onFailedAttempt: (error, attemptNumber, retriesLeft) =>
          log.warn(
            `retrieveNextMessages attempt #${attemptNumber} failed. ${retriesLeft} retries left... ${error.name}`,
          ),
      });
      this.lastNodes.set(id, { ed25519, answered: true });
      return messages;
    } catch (error) {
      const { message } = error as Error;
      log.info('pollNodeForKey failed with', message);
      if (message === ERROR_CODE_NO_CONNECT) {
        showIsOnline(false);
      } else {
        this.lastNodes.set(id, { ed25519, answered: false });
      }
      return undefined;
    }
  }

  /** Without an answer the group stays due. */
  private noteGroupPoll(pubkey: PubKey, messages: readonly RetrievedMessage[] | undefined): void {
    const name = `group(${ed25519Str(pubkey.key)})`;
    if (!messages) {
      log.info(`Polled for ${name}:, but no snode returned something else than null.`);
      return;
    }
    log.info(`Polled for ${name}:, got ${messages.length} messages back.`);
    const group = this.groupPolling.find(entry => entry.pubkey.isEqual(pubkey));
    if (group) {
      group.lastPolledTimestamp = messages.length >= FULL_REPLY ? 0 : Date.now();
    }
  }

  /** The hash after which the node shall go on; empty when it has given us nothing yet. */
  private async getLastHash(
    nodeEd25519: string,
    id: string,
    namespace: number | undefined,
  ): Promise<string> {
    const key = lastHashKey(nodeEd25519, id, namespace);
    const known = this.lastHashes.get(key);
    if (known) {
      return known;
    }
    const stored = await networkStore.get().getLastHashBySnode(id, nodeEd25519, namespace ?? 0);
    this.lastHashes.set(key, stored ?? '');
    return stored ?? '';
  }

  private async updateLastHash(
    nodeEd25519: string,
    id: string,
    namespace: number | undefined,
    { hash, expiration }: RetrievedMessage,
  ): Promise<void> {
    await networkStore.get().updateLastHash({
      convoId: id,
      snode: nodeEd25519,
      hash,
      expiresAt: expiration,
      namespace: namespace ?? 0,
    });
    this.lastHashes.set(lastHashKey(nodeEd25519, id, namespace), hash);
  }

  private loadGroupIds(): void {
    for (const conversation of polledConversations.get().getAll()) {
      const { id, isMediumGroup, isBlocked, hasLeftOrWasKicked } = conversation;
      const pubkey = isMediumGroup && !isBlocked && !hasLeftOrWasKicked && PubKey.from(id);
      if (pubkey) {
        this.addGroupId(pubkey);
      }
    }
  }
}

const lastHashKey = (nodeEd25519: string, id: string, namespace = 0) =>
  `${nodeEd25519} ${id} ${namespace}`;

/** Closed groups moved to a namespace of their own with hard fork 17.0, and left the old one with 18.0. */
async function getClosedGroupNamespaces(): Promise<(number | undefined)[]> {
  if (!(await getHasSeenHF170())) {
    return [0];
  }
  return (await getHasSeenHF180()) ? [-10] : [undefined, -10];
}

/** How long a group rests between polls: the quieter, the longer. */
export function getPollingTimeout(convoId: PubKey, now = Date.now()): number {
  const activeAt = polledConversations.get().get(convoId.key)?.activeAt;
  const age = activeAt ? now - activeAt : Number.POSITIVE_INFINITY;
  if (age <= 2 * DURATION.DAYS) {
    return SWARM_POLLING_TIMEOUT.ACTIVE;
  }
  return age <= 7 * DURATION.DAYS
    ? SWARM_POLLING_TIMEOUT.MEDIUM_ACTIVE
    : SWARM_POLLING_TIMEOUT.INACTIVE;
}

/**
 * Hands on the messages that are new. Their hashes are stored after the receiver has cached them: a crash in between
 * brings a message again, never loses it. Gives the messages that need no further poll, up to the first that the receiver
 * could not keep.
 */
async function handOn(
  messages: readonly RetrievedMessage[],
  id: string,
  options: { conversationId?: string },
): Promise<readonly RetrievedMessage[]> {
  const prefix = `handleSeenMessages-${id}`;
  perfStart(prefix);
  const hashes = messages.map(message => message.hash);
  const seen = new Set(await networkStore.get().getSeenMessagesByHashList(hashes));
  perfEnd(prefix, 'handleSeenMessages');

  const unseen = messages.filter(
    ({ hash }, index) => !seen.has(hash) && hashes.indexOf(hash) === index,
  );
  // All at once: the pipeline keeps the order of the calls.
  const outcomes = await Promise.allSettled(
    unseen.map(({ data, hash }) => processMessage(data, options, hash)),
  );
  const isKept = (_: unknown, index: number) => outcomes[index]?.status === 'fulfilled';
  const kept = unseen.filter(isKept);
  if (kept.length > 0) {
    await networkStore
      .get()
      .saveSeenMessageHashes(kept.map(({ hash, expiration }) => ({ hash, expiresAt: expiration })));
  }
  const firstLost = unseen.find((message, index) => !isKept(message, index));
  if (!firstLost) {
    return messages;
  }
  log.error('The receiver could not keep a message; it is fetched again', firstLost.hash);
  return messages.slice(0, messages.indexOf(firstLost));
}

/** Fails only when the receiver could not keep the envelope. */
async function processMessage(
  message: string,
  options: { conversationId?: string },
  messageHash: string,
): Promise<void> {
  const wrapper = decodeWrapper(message);
  if (wrapper?.type === OstrelService.WebSocketMessage.Type.REQUEST) {
    await handleRequest.get()(wrapper.request?.body ?? undefined, options, messageHash);
  }
}

function decodeWrapper(message: string): OstrelService.WebSocketMessage | undefined {
  try {
    return OstrelService.WebSocketMessage.decode(fromBase64ToArray(message));
  } catch (error) {
    log.warn('HTTP-Resources Failed to handle message:', (error as Error).message);
    return undefined;
  }
}
