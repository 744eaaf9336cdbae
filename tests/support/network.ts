/** What the network room needs around it: nodes that exist as records only, and a store that lives in memory. */
import type { Snode } from '../../src/network/snode';
import type { LastHashRecord, NetworkStore } from '../../src/network/surroundings';
import type { HttpResponse } from '../../src/shell/http';

/** Nodes with a network and keys of their own. */
export function makeSnodes(count: number): Snode[] {
  return Array.from({ length: count }, (_, index) => ({
    ip: `10.0.${index}.1`,
    port: 22021,
    pubkey_x25519: `a${index}`.padEnd(64, '0'),
    pubkey_ed25519: `e${index}`.padStart(64, '0'),
  }));
}

export function nodeListEntries(snodes: readonly Snode[]): object[] {
  return snodes.map(({ ip, port, pubkey_x25519, pubkey_ed25519 }) => ({
    public_ip: ip,
    storage_port: port,
    pubkey_x25519,
    pubkey_ed25519,
  }));
}

export interface MemoryNetworkStore extends NetworkStore {
  readonly items: Map<string, unknown>;
  readonly swarms: Map<string, string[]>;
  readonly seenHashes: Set<string>;
  readonly lastHashes: Map<string, LastHashRecord>;
  guardKeys: string[];
}

export function createMemoryNetworkStore(): MemoryNetworkStore {
  const lastHashKey = (convoId: string, snode: string, namespace: number) =>
    `${convoId} ${snode} ${namespace}`;
  return {
    items: new Map(),
    swarms: new Map(),
    seenHashes: new Set(),
    lastHashes: new Map(),
    guardKeys: [],
    async getItemById(id) {
      return this.items.has(id) ? { id, value: this.items.get(id) } : undefined;
    },
    async createOrUpdateItem({ id, value }) {
      this.items.set(id, value);
    },
    async getSnodePoolFromDb() {
      const json = this.items.get('MNODE_POOL_ITEM_ID');
      return json ? JSON.parse(String(json)) : null;
    },
    async updateSnodePoolOnDb(json) {
      this.items.set('MNODE_POOL_ITEM_ID', json);
    },
    async getSwarmNodesForPubkey(pubkey) {
      return this.swarms.get(pubkey) ?? [];
    },
    async updateSwarmNodesForPubkey(pubkey, ed25519Keys) {
      this.swarms.set(pubkey, ed25519Keys);
    },
    async getGuardNodes() {
      return this.guardKeys.map(ed25519PubKey => ({ ed25519PubKey }));
    },
    async updateGuardNodes(ed25519Keys) {
      this.guardKeys = ed25519Keys;
    },
    async getLastHashBySnode(convoId, snode, namespace) {
      return this.lastHashes.get(lastHashKey(convoId, snode, namespace))?.hash ?? null;
    },
    async updateLastHash(record) {
      this.lastHashes.set(lastHashKey(record.convoId, record.snode, record.namespace), record);
    },
    async getSeenMessagesByHashList(hashes) {
      return hashes.filter(hash => this.seenHashes.has(hash));
    },
    async saveSeenMessageHashes(records) {
      for (const { hash } of records) {
        this.seenHashes.add(hash);
      }
    },
  };
}

export function httpReply(body: unknown, change: Partial<HttpResponse> = {}): HttpResponse {
  return {
    status: 200,
    statusText: 'OK',
    headers: { 'content-type': 'application/json' },
    body: new TextEncoder().encode(typeof body === 'string' ? body : JSON.stringify(body)),
    ...change,
  };
}

/** A failed connection as the HTTP client reports it. */
export function connectionError(code: string): Error {
  return Object.assign(new Error(`connect ${code}`), { code });
}
