/**
 * What the network calls outside its own room.
 */
import { createHook } from '../core/hook';
import type { PinnedCertificate } from '../shell/http';

export interface LastHashRecord {
  /** The polled account or closed-group id. */
  readonly convoId: string;
  /** The polled node's Ed25519 key. */
  readonly snode: string;
  readonly hash: string;
  readonly expiresAt: number;
  readonly namespace: number;
}

export interface SeenMessageHashRecord {
  readonly hash: string;
  readonly expiresAt: number;
}

/** What outlives a restart. Names and meanings are those of the data interface. */
export interface NetworkStore {
  getItemById(id: string): Promise<{ id: string; value: unknown } | null | undefined>;
  createOrUpdateItem(item: { id: string; value: unknown }): Promise<void>;
  /** The stored pool, or null. */
  getSnodePoolFromDb(): Promise<readonly unknown[] | null>;
  updateSnodePoolOnDb(json: string): Promise<void>;
  getSwarmNodesForPubkey(pubkey: string): Promise<string[]>;
  updateSwarmNodesForPubkey(pubkey: string, ed25519Keys: string[]): Promise<void>;
  getGuardNodes(): Promise<{ ed25519PubKey: string }[]>;
  updateGuardNodes(ed25519Keys: string[]): Promise<void>;
  getLastHashBySnode(convoId: string, snode: string, namespace: number): Promise<string | null>;
  updateLastHash(record: LastHashRecord): Promise<void>;
  getSeenMessagesByHashList(hashes: string[]): Promise<string[]>;
  saveSeenMessageHashes(records: SeenMessageHashRecord[]): Promise<void>;
}

/** The screens' view of the network. */
export interface NetworkStatusView {
  readonly isOnline: boolean;
  readonly snodePaths: readonly (readonly { readonly ip: string }[])[];
  updateIsOnline(isOnline: boolean): void;
  updateOnionPaths(paths: { ip: string }[][]): void;
}

/** What swarm polling asks about a conversation. */
export interface PolledConversation {
  readonly id: string;
  readonly activeAt: number | undefined;
  readonly isMediumGroup: boolean;
  readonly isBlocked: boolean;
  readonly hasLeftOrWasKicked: boolean;
}

export interface PolledConversations {
  get(id: string): PolledConversation | undefined;
  getAll(): readonly PolledConversation[];
}

/**
 * Takes one polled envelope. The promise resolves when the envelope is cached, so that a crash after it loses nothing, or
 * when it is no envelope at all. It rejects only when the same envelope shall come again. Envelopes are handled in the
 * order of the calls.
 */
export type HandleRequest = (
  envelope: Uint8Array | undefined,
  options: { readonly conversationId?: string },
  messageHash: string,
) => Promise<void>;

export interface NetworkSurroundings {
  readonly store: NetworkStore;
  readonly statusView: NetworkStatusView;
  readonly conversations: PolledConversations;
  readonly handleRequest: HandleRequest;
  /** The one host with the older target path. */
  readonly pushServerHost: string;
  /** What the https seed hosts must show, by host name. Seeds over plain http need none. */
  readonly seedCertificates: Readonly<Record<string, PinnedCertificate>>;
}

export const networkSurroundings = createHook<NetworkSurroundings>('network');
