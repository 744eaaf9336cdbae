/** The page's network code as a client of a local network, in plain Node. */
import type { LocalNetwork } from '../../localnet';
import type { IdentityKeyPair } from '../../src/core/account-keys';
import { DURATION } from '../../src/core/constants';
import { fromUInt8ArrayToBase64, toHex } from '../../src/core/encoding';
import { identitySources } from '../../src/core/own-identity';
import { pageGlobals } from '../../src/core/page-globals';
import { OstrelService } from '../../src/core/schema';
import { startUtilsWorker } from '../../src/core/worker/bridge';
import { forgetNetwork } from '../../src/network/memory';
import type { StoreParams } from '../../src/network/storage-calls';
import { networkSurroundings } from '../../src/network/surroundings';
import { httpClient } from '../../src/shell/http';
import { nodeHttpClient } from '../../src/shell/main/http-client';
import { fillPart } from './fill-part';
import { createMemoryNetworkStore, type MemoryNetworkStore } from './network';
import { InProcessWorker } from './utils-worker';

/** Starts as a new installation does, or as a restarted one when it is given the store of an earlier run. */
export function joinNetwork(
  network: Pick<LocalNetwork, 'configuration'>,
  identity: IdentityKeyPair,
  store = createMemoryNetworkStore(),
): MemoryNetworkStore {
  forgetNetwork();
  fillPart(networkSurroundings, {
    store,
    pushServerHost: new URL(network.configuration.pushServer.url).hostname,
  });
  httpClient.fill(nodeHttpClient);
  startUtilsWorker.fill(() => new InProcessWorker());
  pageGlobals.getSeedNodeList = () => network.configuration.seedNodes.mainnet;
  becomeOurselves(identity);
  return store;
}

export const WALLET_ADDRESS = 'z'.repeat(97);

export function becomeOurselves(identity: IdentityKeyPair): void {
  identitySources.fill({
    getItemById: async () => ({ value: identity }),
    getNumber: () => toHex(identity.pubKey),
    getSetting: key => (key === 'userAddress' ? WALLET_ADDRESS : undefined),
    getConversation: () => undefined,
    getLatestClosedGroupEncryptionKeyPair: async () => undefined,
  });
}

/** What stores an envelope for an id. Nodes take any envelope: they cannot open it. */
export function makeStoreParams(pubKey: string, envelope: string, namespace = 0): StoreParams {
  const { WebSocketMessage } = OstrelService;
  const wrapped = WebSocketMessage.encode({
    type: WebSocketMessage.Type.REQUEST,
    request: { body: new TextEncoder().encode(envelope) },
  }).finish();
  return {
    pubKey,
    ttl: String(DURATION.HOURS),
    timestamp: String(Date.now()),
    data: fromUInt8ArrayToBase64(wrapped),
    isSyncMessage: false,
    namespace,
  };
}
