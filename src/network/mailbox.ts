/** What a swarm keeps for one id in one namespace. Each poll asks one member, the same one for a while. */
import { DURATION } from '../core/constants';
import { TaskTimedOutError } from '../core/errors';
import { log } from '../core/log';
import { allowOnlyOneAtATime, doWithin, timeout } from '../core/promises';
import { CLOCK_OUT_OF_SYNC_MESSAGE_ERROR } from './failures';
import { ERROR_CODE_NO_CONNECT } from './guards';
import { getSteadyTime, isTimeInDoubt } from './network-time';
import { pickRandom } from './random';
import { NODE_PATIENCE_MS } from './rpc';
import type { Snode } from './snode';
import { type RetrievedMessage, retrieveNextMessages } from './storage-calls';
import { networkSurroundings } from './surroundings';
import { getSwarmFor, requestSnodesForPubkey } from './swarms';

/** Other mailboxes wait for a reply no longer than this. */
const LONGEST_WAIT_MS = 10 * DURATION.SECONDS;

/** A reply this long was probably cut: the node has more for us. */
export const FULL_REPLY = 95;

/**
 * A member that withholds messages could else do so for as long as we run. A full mailbox comes in many answers, and any other
 * member would begin anew with it; of those without much news, a dozen are enough.
 */
const ANSWERS_IN_A_ROW = 100;
const WEIGHT_OF_LITTLE_NEWS = 8;

/** Of different members, in one poll. */
const MOST_FAILURES = 3;

export interface MailboxReply {
  readonly node: Snode;
  /** By the steady clock. It may be read much later. */
  readonly askedAt: number;
  readonly messages: readonly RetrievedMessage[];
}

export class Mailbox {
  /** Grows while polls end without an answer: on a slow line, much that waits for us takes long. */
  private slowness = 1;
  private running: Promise<MailboxReply | undefined> | undefined;
  private lastAsked: { readonly ed25519: string; answersLeft: number } | undefined;
  /** By the member's Ed25519 key; spares the database a question at every poll. */
  private readonly lastHashes = new Map<string, string>();

  constructor(
    private readonly id: string,
    private readonly namespace: number | undefined,
    private readonly patienceMs = NODE_PATIENCE_MS,
  ) {}

  /**
   * Gives nothing when no member could be asked, or when the one asked failed; fails when it keeps silent. A slow reply
   * goes to the next call.
   */
  async poll(): Promise<MailboxReply | undefined> {
    this.running ??= this.pollPatiently().catch(error => {
      this.running = undefined;
      throw error;
    });
    const reply = await timeout(this.running, LONGEST_WAIT_MS);
    this.running = undefined;
    return reply;
  }

  private async pollPatiently(): Promise<MailboxReply | undefined> {
    try {
      const reply = await doWithin(this.patienceMs * this.slowness, signal =>
        this.askMember(signal),
      );
      if (reply?.messages.length === 0) {
        this.slowness = 1;
      }
      return reply;
    } catch (error) {
      if (error instanceof TaskTimedOutError) {
        this.slowness *= 2;
      }
      throw error;
    }
  }

  /** The node goes on after this message when it is asked again. Gives whether it is another than before. */
  async updateLastHash(node: Snode, { hash, expiration }: RetrievedMessage): Promise<boolean> {
    await networkSurroundings.get().store.updateLastHash({
      convoId: this.id,
      snode: node.pubkey_ed25519,
      hash,
      expiresAt: expiration,
      namespace: this.namespace ?? 0,
    });
    const isOther = this.lastHashes.get(node.pubkey_ed25519) !== hash;
    this.lastHashes.set(node.pubkey_ed25519, hash);
    return isOther;
  }

  /** Where one fails, another one is asked at once: many may be gone since we were here last. */
  private async askMember(abortHandle: AbortSignal): Promise<MailboxReply | undefined> {
    const failed: string[] = [];
    while (failed.length < MOST_FAILURES) {
      const swarm = await getSwarmFor(this.id);
      abortHandle.throwIfAborted();
      const node = await this.chooseNode(
        swarm.filter(member => !failed.includes(member.pubkey_ed25519)),
      );
      const askedAt = getSteadyTime();
      const messages = node && (await this.pollNodeForKey(node, abortHandle));
      if (!node || messages) {
        return messages && { node, askedAt, messages };
      }
      if (this.lastAsked?.answersLeft) {
        // It was not its fault: there is no network.
        return undefined;
      }
      failed.push(node.pubkey_ed25519);
    }
    return undefined;
  }

  private async chooseNode(swarm: readonly Snode[]): Promise<Snode | undefined> {
    if (!this.lastAsked) {
      // One asked in an earlier run goes on from there; any other begins with all that the swarm keeps.
      const lastHashes = await Promise.all(swarm.map(node => this.getLastHash(node)));
      return pickRandom(swarm.filter((_, index) => lastHashes[index])) ?? pickRandom(swarm);
    }
    const { ed25519, answersLeft } = this.lastAsked;
    const lastAsked = swarm.find(node => node.pubkey_ed25519 === ed25519);
    if (lastAsked && answersLeft > 0) {
      return lastAsked;
    }
    return pickRandom(swarm.filter(node => node !== lastAsked)) ?? lastAsked;
  }

  /** Gives nothing when the node failed. */
  private async pollNodeForKey(
    node: Snode,
    abortHandle: AbortSignal,
  ): Promise<RetrievedMessage[] | undefined> {
    // It may never answer. Then another member's turn comes.
    const answersLeft = this.lastAsked?.answersLeft || ANSWERS_IN_A_ROW;
    const asked = { ed25519: node.pubkey_ed25519, answersLeft: 0 };
    this.lastAsked = asked;
    try {
      const lastHash = await this.getLastHash(node);
      const messages = await retrieveNextMessages(
        node,
        lastHash,
        this.id,
        this.namespace,
        abortHandle,
      );
      const weight = messages.length < FULL_REPLY ? WEIGHT_OF_LITTLE_NEWS : 1;
      asked.answersLeft = Math.max(0, answersLeft - weight);
      if (isTimeInDoubt()) {
        // Any look-up tells the time of three nodes.
        void allowOnlyOneAtATime('learnTime', () => requestSnodesForPubkey(this.id));
      }
      return messages;
    } catch (error) {
      const { message } = error as Error;
      log.warn(`pollNodeForKey failed with ${message}`);
      // A machine without network speaks against no node.
      asked.answersLeft = message === ERROR_CODE_NO_CONNECT ? answersLeft : 0;
      if (message === CLOCK_OUT_OF_SYNC_MESSAGE_ERROR) {
        // What we take for the network's time may come from one wrong clock. Any look-up tells it anew.
        await requestSnodesForPubkey(this.id);
      }
      return undefined;
    }
  }

  /** Empty when the node has given us nothing yet. */
  private async getLastHash({ pubkey_ed25519: ed25519 }: Snode): Promise<string> {
    const known = this.lastHashes.get(ed25519);
    if (known !== undefined) {
      return known;
    }
    const stored = await networkSurroundings
      .get()
      .store.getLastHashBySnode(this.id, ed25519, this.namespace ?? 0);
    this.lastHashes.set(ed25519, stored ?? '');
    return stored ?? '';
  }
}
