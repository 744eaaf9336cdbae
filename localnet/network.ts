/** What the nodes of one network share and know of each other. */
import type { Journal, JournalEntry } from './journal';
import type { RequestLog } from './log';
import type { NameRecord } from './names';
import type { ServiceNode, Swarms } from './nodes';
import type { Server } from './servers';

export interface Network {
  readonly nodes: readonly ServiceNode[];
  readonly swarms: Swarms;
  /** By name hash. */
  readonly names: Map<string, NameRecord>;
  /** By host name. */
  readonly servers: ReadonlyMap<string, Server>;
  readonly log: RequestLog;
  readonly journal?: Journal<JournalEntry>;
  /** Ends what still waits when the network closes. */
  readonly closing: AbortSignal;
}
