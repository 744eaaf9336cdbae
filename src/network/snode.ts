/** Service nodes as this program knows them, and how the lists that servers send are read. */

export interface Snode {
  readonly ip: string;
  /** Storage requests, onion requests and guard tests all go to this port, over HTTPS. */
  readonly port: number;
  readonly pubkey_x25519: string;
  /** The node's identity: two records with the same key are the same node. */
  readonly pubkey_ed25519: string;
}

/** The guard first, then the relays in the order in which a request passes them. */
export type OnionPath = readonly Snode[];

/** A node or account key as log lines show it. */
export function ed25519Str(key: string): string {
  return `(...${key.slice(58)})`;
}

function isSnodeKey(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9a-f]{64}$/i.test(value);
}

/** A node without a public address reports "0.0.0.0" and cannot be used. */
export function isUsableSnode(value: unknown): value is Snode {
  const node = value as Snode | null | undefined;
  return (
    typeof node?.ip === 'string' &&
    node.ip !== '' &&
    node.ip !== '0.0.0.0' &&
    Number.isInteger(node.port) &&
    isSnodeKey(node.pubkey_x25519) &&
    isSnodeKey(node.pubkey_ed25519)
  );
}

/** What a node list is asked for; the reply's entries have exactly these members. */
export const NODE_LIST_PARAMS = {
  active_only: true,
  ours_only: true,
  fields: { public_ip: true, storage_port: true, pubkey_x25519: true, pubkey_ed25519: true },
} as const;

type NodeListEntry = Partial<Record<keyof typeof NODE_LIST_PARAMS.fields, unknown>> | null;

/** The usable nodes of a list asked for with `NODE_LIST_PARAMS`, in its order. */
export function snodesFromNodeList(entries: readonly unknown[]): Snode[] {
  return (entries as readonly NodeListEntry[])
    .map(entry => ({
      ip: entry?.public_ip,
      port: entry?.storage_port,
      pubkey_x25519: entry?.pubkey_x25519,
      pubkey_ed25519: entry?.pubkey_ed25519,
    }))
    .filter(isUsableSnode);
}
