/**
 * What a swarm keeps for one id in one namespace. A poll asks one member; the next poll asks another one if that member
 * failed or is still silent.
 */
import { DURATION } from '../core/constants';
import { log } from '../core/log';
import { AbortRetryError, retry } from '../core/retry';
import { pickRandom } from './random';
import type { Snode } from './snode';
import { type RetrievedMessage, retrieveNextMessages } from './storage-calls';
import { networkStore } from './surroundings';
import { getSwarmFor } from './swarms';

/** A node may take a question and never answer. What comes later than this still counts, but nobody waits for it. */
export const PATIENCE_MS = 10 * DURATION.SECONDS;
/** While so many polls are unanswered, another one would not help. */
const MOST_UNANSWERED_POLLS = 5;

export interface MailboxReply {
  readonly node: Snode;
  readonly messages: readonly RetrievedMessage[];
}

export class Mailbox {
  private unansweredPolls = 0;
  /** The members, by their Ed25519 keys, that did not answer in time, or have not answered yet. */
  private readonly unanswered = new Map<string, 'asked' | 'failed'>();
  private lastToAnswer: string | undefined;
  /** By the member's Ed25519 key; spares the database a question at every poll. */
  private readonly lastHashes = new Map<string, string>();

  constructor(
    private readonly id: string,
    private readonly namespace: number | undefined,
  ) {}

  /** Gives nothing when no member could be asked, or when the one asked failed. */
  async poll(): Promise<MailboxReply | undefined> {
    if (this.unansweredPolls === MOST_UNANSWERED_POLLS) {
      return undefined;
    }
    this.unansweredPolls += 1;
    try {
      const node = await this.chooseNode(await getSwarmFor(this.id));
      const messages = node && (await this.pollNodeForKey(node));
      return messages && { node, messages };
    } finally {
      this.unansweredPolls -= 1;
    }
  }

  /** The node goes on after this message when it is asked again. */
  async updateLastHash(node: Snode, { hash, expiration }: RetrievedMessage): Promise<void> {
    await networkStore.get().updateLastHash({
      convoId: this.id,
      snode: node.pubkey_ed25519,
      hash,
      expiresAt: expiration,
      namespace: this.namespace ?? 0,
    });
    this.lastHashes.set(node.pubkey_ed25519, hash);
  }

  /**
   * The member that answered last; else one that gave us messages in an earlier run, for any other begins with all that
   * the swarm still keeps; one that failed only when there is no other.
   */
  private async chooseNode(swarm: readonly Snode[]): Promise<Snode | undefined> {
    const free = swarm.filter(node => !this.unanswered.has(node.pubkey_ed25519));
    const lastToAnswer = free.find(node => node.pubkey_ed25519 === this.lastToAnswer);
    if (lastToAnswer) {
      return lastToAnswer;
    }
    const lastHashes = await Promise.all(free.map(node => this.getLastHash(node)));
    const known = free.filter((_, index) => lastHashes[index]);
    const failed = swarm.filter(node => this.unanswered.get(node.pubkey_ed25519) === 'failed');
    return pickRandom(known) ?? pickRandom(free) ?? pickRandom(failed);
  }

  /** Gives nothing when the node failed. */
  private async pollNodeForKey(node: Snode): Promise<RetrievedMessage[] | undefined> {
    const ed25519 = node.pubkey_ed25519;
    const deadline = Date.now() + PATIENCE_MS;
    const attempt = async () => {
      if (Date.now() > deadline) {
        throw new AbortRetryError('another member has been asked meanwhile');
      }
      const lastHash = await this.getLastHash(node);
      return retrieveNextMessages(node, lastHash, this.id, this.namespace);
    };
    this.unanswered.set(ed25519, 'asked');
    try {
      const messages = await retry(attempt, {
        retries: 1,
        minTimeoutMs: 100,
        onFailedAttempt: (error, attemptNumber, retriesLeft) =>
          log.warn(
            `retrieveNextMessages attempt #${attemptNumber} failed. ${retriesLeft} retries left... ${error.name}`,
          ),
      });
      if (Date.now() > deadline) {
        this.unanswered.set(ed25519, 'failed');
      } else {
        this.unanswered.delete(ed25519);
        this.lastToAnswer = ed25519;
      }
      return messages;
    } catch (error) {
      this.unanswered.set(ed25519, 'failed');
      log.info(`pollNodeForKey failed with ${(error as Error).message}`);
      return undefined;
    }
  }

  /** Empty when the node has given us nothing yet. */
  private async getLastHash({ pubkey_ed25519: ed25519 }: Snode): Promise<string> {
    const known = this.lastHashes.get(ed25519);
    if (known) {
      return known;
    }
    const stored = await networkStore
      .get()
      .getLastHashBySnode(this.id, ed25519, this.namespace ?? 0);
    this.lastHashes.set(ed25519, stored ?? '');
    return stored ?? '';
  }
}
