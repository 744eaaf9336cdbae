/** What a swarm keeps for one id in one namespace. Each poll asks one member, the same one for a while. */
import { DURATION, SWARM_POLLING_TIMEOUT, TTL_DEFAULT } from '../core/constants';
import { TaskTimedOutError } from '../core/errors';
import { log } from '../core/log';
import { allowOnlyOneAtATime, doWithin, timeout } from '../core/promises';
import { CLOCK_OUT_OF_SYNC_MESSAGE_ERROR } from './failures';
import { ERROR_CODE_NO_CONNECT } from './guards';
import { getNowWithNetworkOffset, getSteadyTime, isTimeInDoubt } from './network-time';
import { pickRandom } from './random';
import { NODE_PATIENCE_MS } from './rpc';
import type { Snode } from './snode';
import { type RetrievedMessage, retrieveNextMessages } from './storage-calls';
import { networkSurroundings } from './surroundings';
import { getSwarmFor, requestSnodesForPubkey } from './swarms';

/** Other mailboxes wait for a reply no longer than this. */
const LONGEST_WAIT_MS = 10 * DURATION.SECONDS;

/** Typing and calls are forgotten sooner, all else stays for days. */
const SHORTEST_STAY_MS = 2 * TTL_DEFAULT.CALL_MESSAGE;

/** A reply this long was probably cut: the node has more for us. */
export const FULL_REPLY = 95;

/** A member that withholds messages could else do so for as long as we run. */
const ANSWERS_IN_A_ROW = 12;

/**
 * A full mailbox comes in many answers, and any other member would begin anew with it. So when the next one has much for us, too,
 * the first goes on, but not for ever: it may fill its answers with what is old or made up.
 */
const MOST_TURNS = 8;

/** Of different members, in one poll. */
const MOST_FAILURES = 3;

export interface MailboxReply {
  readonly node: Snode;
  /** By the steady clock. It may be read much later. */
  readonly askedAt: number;
  readonly messages: readonly RetrievedMessage[];
}

interface Turn {
  /** The member's key. */
  readonly ed25519: string;
  answersLeft: number;
  /** Of the same member. */
  readonly turnsLeft: number;
}

export class Mailbox {
  /** Grows while polls end without an answer: on a slow line, much that waits for us takes long. */
  private slowness = 1;
  private running: Promise<MailboxReply | undefined> | undefined;
  private lastAsked: Turn | undefined;
  /** The last turn, if it ended while the member had more for us. */
  private interrupted: Turn | undefined;
  /**
   * By the member's Ed25519 key, of the last message that stays there. What the database holds is here, too, which spares it a
   * question at every poll.
   */
  private readonly lastHashes = new Map<string, string>();
  /** Of the last message of all. */
  private readonly newest = new Map<string, Pick<RetrievedMessage, 'hash' | 'expiration'>>();
  /** When a member last repeated what is old. Several of them together must not keep us asking without a pause. */
  private repeatedAt = Number.NEGATIVE_INFINITY;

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

  /**
   * The node goes on after the last one when it is asked again. Gives whether the next poll, if it follows at once, will bring
   * something else.
   */
  async goOnAfter(
    { pubkey_ed25519: ed25519 }: Snode,
    messages: readonly RetrievedMessage[],
  ): Promise<boolean> {
    const last = messages.at(-1);
    if (!last) {
      return false;
    }
    // Of one that it has forgotten, as of typing, the node knows no place, and begins anew with all that it keeps.
    const soon = getNowWithNetworkOffset() + SHORTEST_STAY_MS;
    const lasting = messages.findLast(({ expiration }) => expiration > soon);
    if (lasting) {
      await networkSurroundings.get().store.updateLastHash({
        convoId: this.id,
        snode: ed25519,
        hash: lasting.hash,
        expiresAt: lasting.expiration,
        namespace: this.namespace ?? 0,
      });
      this.lastHashes.set(ed25519, lasting.hash);
    }
    const isOther = this.newest.get(ed25519)?.hash !== last.hash;
    this.newest.set(ed25519, { hash: last.hash, expiration: last.expiration });
    if (isOther || messages.length < FULL_REPLY || this.lastAsked?.ed25519 !== ed25519) {
      return isOther;
    }
    // It repeats what is old. The rest may never come.
    this.lastAsked.answersLeft = 0;
    const now = getSteadyTime();
    const isFirst = now - this.repeatedAt > SWARM_POLLING_TIMEOUT.ACTIVE;
    this.repeatedAt = now;
    return isFirst;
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
    const { answersLeft, turnsLeft } = this.lastAsked?.answersLeft
      ? this.lastAsked
      : { answersLeft: ANSWERS_IN_A_ROW, turnsLeft: MOST_TURNS };
    const asked: Turn = { ed25519: node.pubkey_ed25519, answersLeft: 0, turnsLeft };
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
      asked.answersLeft = answersLeft - 1;
      this.passTurnOn(asked, messages.length >= FULL_REPLY);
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

  /** After each answer: a member whose turn was interrupted goes on if the next one has much for us, too. */
  private passTurnOn(asked: Turn, hasMore: boolean): void {
    const { interrupted } = this;
    this.interrupted = hasMore && asked.answersLeft === 0 ? asked : undefined;
    if (hasMore && interrupted && interrupted.turnsLeft > 1) {
      const turnsLeft = interrupted.turnsLeft - 1;
      this.lastAsked = { ...interrupted, answersLeft: ANSWERS_IN_A_ROW, turnsLeft };
    }
  }

  /** Empty when the node has given us nothing yet. */
  private async getLastHash({ pubkey_ed25519: ed25519 }: Snode): Promise<string> {
    const newest = this.newest.get(ed25519);
    if (newest && newest.expiration > getNowWithNetworkOffset() + LONGEST_WAIT_MS) {
      return newest.hash;
    }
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
