/** Brings one sealed message to its swarm. Members fail one by one, so each attempt asks another. */
import { fromUInt8ArrayToBase64 } from '../../core/encoding';
import { EmptySwarmError } from '../../core/errors';
import { log } from '../../core/log';
import { isUsFromCache } from '../../core/own-identity';
import { timeout } from '../../core/promises';
import { OstrelService } from '../../core/schema';
import { CLOCK_OUT_OF_SYNC_MESSAGE_ERROR } from '../../network/failures';
import { getHasSeenHF170, getHasSeenHF180 } from '../../network/hard-forks';
import { getNowWithNetworkOffset } from '../../network/network-time';
import { pickRandom } from '../../network/random';
import { ed25519Str, type Snode } from '../../network/snode';
import { storeOnNode } from '../../network/storage-calls';
import { getSwarmFor, requestSnodesForPubkey } from '../../network/swarms';
import type { RawMessage } from './raw-message';
import type { SealedMessage } from './seal-message';

const { CLOSED_GROUP_MESSAGE } = OstrelService.Envelope.Type;

const CLOSED_GROUP_NAMESPACE = -10;

/** A node may take a message and never answer. Then another gets the same bytes, which the swarm keeps once. */
const PATIENCE_MS = 8000;
/** A large message needs more time on a slow line. */
const SLOWEST_BYTES_PER_MS = 4;

export class SwarmDelivery {
  private readonly data: string;
  /** Members by their Ed25519 keys. */
  private readonly asked = new Set<string>();
  private readonly refusing = new Set<string>();
  private readonly blamingOurClock = new Set<string>();
  /** Nobody is left who might take the message. */
  isRefusedByAll = false;

  constructor(
    private readonly message: RawMessage,
    private readonly sealed: SealedMessage,
  ) {
    this.data = fromUInt8ArrayToBase64(sealed.wrappedEnvelope);
  }

  /** Gives the hash under which the swarm keeps the message, if the node told it. */
  async attempt(): Promise<string | undefined> {
    const { device } = this.message;
    const swarm = await getSwarmFor(device);
    const node = this.chooseMember(swarm);
    if (!node) {
      throw new EmptySwarmError(device, 'Ran out of swarm nodes to query');
    }
    const result = await this.ask(node);
    if (result === false) {
      this.refusing.add(node.pubkey_ed25519);
      this.isRefusedByAll = swarm.every(member => this.refusing.has(member.pubkey_ed25519));
      throw new Error(
        this.blamingOurClock.size > 1
          ? CLOCK_OUT_OF_SYNC_MESSAGE_ERROR
          : 'The service node did not take the message',
      );
    }
    log.info(
      `mivra_message:::sendMessage - Successfully stored message to ${ed25519Str(device)} via ${node.ip}:${node.port}`,
    );
    return result === true ? undefined : result;
  }

  private chooseMember(swarm: readonly Snode[]): Snode | undefined {
    const others = swarm.filter(member => !this.asked.has(member.pubkey_ed25519));
    if (others.length === 0) {
      this.asked.clear();
    }
    const node = pickRandom(others.length > 0 ? others : swarm);
    if (node) {
      this.asked.add(node.pubkey_ed25519);
    }
    return node;
  }

  private async ask(node: Snode): Promise<string | boolean> {
    const patienceMs = PATIENCE_MS + this.data.length / SLOWEST_BYTES_PER_MS;
    try {
      return await timeout(this.store(node), patienceMs);
    } catch (error) {
      const { message } = error as Error;
      if (message !== CLOCK_OUT_OF_SYNC_MESSAGE_ERROR) {
        throw error;
      }
      this.blamingOurClock.add(node.pubkey_ed25519);
      // What we take for the network's time may come from one wrong clock. Any look-up tells it anew.
      await requestSnodesForPubkey(this.message.device);
      return false;
    }
  }

  private async store(node: Snode): Promise<string | boolean> {
    const { device, ttl, encryption } = this.message;
    const isForGroup = encryption === CLOSED_GROUP_MESSAGE;
    const timestamp = this.sealed.isCopy
      ? this.sealed.effectiveTimestamp
      : getNowWithNetworkOffset();
    const params = {
      pubKey: device,
      ttl: String(ttl),
      timestamp: String(timestamp),
      data: this.data,
      isSyncMessage: isUsFromCache(device),
      // Our own id of the message would link it with its copy in our swarm.
      messageId: crypto.randomUUID(),
      namespace: isForGroup ? CLOSED_GROUP_NAMESPACE : 0,
    };
    const result = await storeOnNode(node, params);
    if (isForGroup && (await getHasSeenHF170()) && !(await getHasSeenHF180())) {
      // Members who have not seen the later upgrade still poll here.
      await storeOnNode(node, { ...params, namespace: 0 });
    }
    return result;
  }
}
