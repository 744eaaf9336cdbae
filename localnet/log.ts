/** What the network's nodes, seeds and servers were asked, for tests and for people who wonder. */

export interface LogEntry {
  readonly time: number;
  /** The Ed25519 key of the node, the host name of the server, or "seed". */
  readonly node: string;
  /**
   * The storage call or seed call; of a server the method and the path, as "GET rooms/main"; "relay"
   * for a layer that was removed and passed on; "unread" for a request that the node could not or,
   * for a fault of its own, did not read.
   */
  readonly method: string;
  /** What was answered; 0 when the connection was dropped. */
  readonly status: number;
  /** Why the request was refused. */
  readonly reason?: string;
  /** Of a storage call: whether it came straight from the client, without onion layers. */
  readonly direct?: boolean;
  /** Of a storage call that concerns an account or a closed group. */
  readonly id?: string;
  readonly namespace?: number;
  /** Of a relay: the Ed25519 key of the next node or the host name of the server. */
  readonly next?: string;
}

const MOST_ENTRIES = 20_000;

export class RequestLog {
  readonly entries: LogEntry[] = [];
  /** By the clock that stands still while the machine sleeps. */
  lastRequestAt = performance.now();

  add(entry: Omit<LogEntry, 'time'>): void {
    this.lastRequestAt = performance.now();
    this.entries.push({ time: Date.now(), ...entry });
    if (this.entries.length > MOST_ENTRIES) {
      this.entries.splice(0, MOST_ENTRIES / 2);
    }
  }
}
