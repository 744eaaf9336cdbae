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
  /** How each member, by its Ed25519 key, took our last question. */
  private readonly members = new Map<string, 'asked' | 'answered' | 'failed'>();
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
      const node = this.chooseNode(await getSwarmFor(this.id));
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

  /** The member that answered last knows what we have; one that failed has its turn when there is no other. */
  private chooseNode(swarm: readonly Snode[]): Snode | undefined {
    const membersThat = (standing: 'answered' | 'failed' | undefined) =>
      swarm.filter(node => this.members.get(node.pubkey_ed25519) === standing);
    return (
      pickRandom(membersThat('answered')) ??
      pickRandom(membersThat(undefined)) ??
      pickRandom(membersThat('failed'))
    );
  }

  /** Gives nothing when the node failed. */
  private async pollNodeForKey(node: Snode): Promise<RetrievedMessage[] | undefined> {
    const deadline = Date.now() + PATIENCE_MS;
    const attempt = async () => {
      if (Date.now() > deadline) {
        throw new AbortRetryError('another member has been asked meanwhile');
      }
      const lastHash = await this.getLastHash(node);
      return retrieveNextMessages(node, lastHash, this.id, this.namespace);
    };
    this.members.set(node.pubkey_ed25519, 'asked');
    try {
      const messages = await retry(attempt, {
        retries: 1,
        minTimeoutMs: 100,
        onFailedAttempt: (error, attemptNumber, retriesLeft) =>
          log.warn(
            `retrieveNextMessages attempt #${attemptNumber} failed. ${retriesLeft} retries left... ${error.name}`,
          ),
      });
      this.members.set(node.pubkey_ed25519, Date.now() > deadline ? 'failed' : 'answered');
      return messages;
    } catch (error) {
      this.members.set(node.pubkey_ed25519, 'failed');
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
