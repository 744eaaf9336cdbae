/** What the nodes of one network share and know of each other. */
import type { Journal } from './journal';
import type { RequestLog } from './log';
import type { NameRecord } from './names';
import type { ServiceNode, Swarms } from './nodes';

export interface Network {
  readonly nodes: readonly ServiceNode[];
  readonly swarms: Swarms;
  /** By name hash. */
  readonly names: Map<string, NameRecord>;
  /** Where the servers behind invented host names such as "files.test" listen. */
  readonly servers: Map<string, URL>;
  readonly log: RequestLog;
  readonly journal?: Journal;
  /** Ends what still waits when the network closes. */
  readonly closing: AbortSignal;
}
