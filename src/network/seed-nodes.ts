/**
 * Seed nodes: the few well-known servers that list the active service nodes. The only contact that needs neither an
 * onion path nor a node we know already.
 */
import { PROTOCOLS } from '../core/constants';
import { log } from '../core/log';
import { allowOnlyOneAtATime } from '../core/promises';
import { readJson } from '../core/read-json';
import { AbortRetryError, logFailedAttempt, retry } from '../core/retry';
import { httpClient, type PinnedCertificate } from '../shell/http';
import { encodeCall, REQUEST_HEADERS } from './direct-requests';
import { pickRandom, shuffled } from './random';
import { NODE_LIST_PARAMS, type Snode, snodesFromNodeList } from './snode';
import { networkSurroundings } from './surroundings';

const REQUEST_TIMEOUT_MS = 5000;

/** The wait before the second attempt; each further one is twice as long. */
const getMinTimeout = () => 1000;

/** The network's service nodes in random order, at least one. */
export async function fetchSnodePoolFromSeedNodeWithRetries(
  seedNodes: readonly string[],
): Promise<Snode[]> {
  try {
    const snodes = await allowOnlyOneAtATime('getSnodeListFromSeednode', () =>
      getSnodeListFromSeednode(seedNodes),
    );
    log.info(
      'SeedNodeAPI::fetchSnodePoolFromSeedNodeWithRetries - Refreshed random snode pool with',
      snodes.length,
      'mnodes',
    );
    return shuffled(snodes);
  } catch (error) {
    const { code, message } = error as { code?: string; message: string };
    log.warn('MivraSnodeAPI::fetchSnodePoolFromSeedNodeWithRetries - error', code, message);
    throw new Error('Failed to contact seed node', { cause: error });
  }
}

/** Every attempt picks its seed afresh. */
function getSnodeListFromSeednode(seedNodes: readonly string[]): Promise<Snode[]> {
  return retry(
    () => {
      const seedNode = pickRandom(seedNodes);
      if (seedNode === undefined) {
        throw new Error('getSnodeListFromSeednode - seedNodes are empty');
      }
      if (seedNode === '') {
        throw new Error('fetchSnodePoolFromSeedNodeRetryable: Seed nodes are empty #2');
      }
      return getSnodesFromSeedUrl(parseSeedUrl(seedNode));
    },
    {
      retries: 3,
      minTimeoutMs: getMinTimeout(),
      onFailedAttempt: logFailedAttempt('fetchSnodePoolFromSeedNodeRetryable'),
    },
  );
}

function parseSeedUrl(text: string): URL {
  try {
    return new URL(text);
  } catch {
    // A mistake in the settings: no further attempt can mend it.
    throw new AbortRetryError(`Seed node is not a valid URL: ${text}`);
  }
}

async function getSnodesFromSeedUrl(url: URL): Promise<Snode[]> {
  const response = await httpClient.get()({
    url: `${url.href}json_rpc`,
    method: 'POST',
    headers: REQUEST_HEADERS,
    body: encodeCall('get_n_master_nodes', NODE_LIST_PARAMS),
    timeoutMs: REQUEST_TIMEOUT_MS,
    tls: getSslAgentForSeedNode(url.hostname, url.protocol !== PROTOCOLS.HTTP),
  });

  if (response.status !== 200) {
    throw new Error(`getSnodesFromSeedUrl: status is not 200 ${response.status} from ${url.href}`);
  }
  if (response.headers['content-type'] !== 'application/json') {
    throw new Error(`getSnodesFromSeedUrl: response is not json Content-Type from ${url.href}`);
  }
  const snodes = snodesFromNodeList(readNodeList(new TextDecoder().decode(response.body), url));
  if (snodes.length === 0) {
    throw new Error(`Did not get a single valid snode from ${url.href}`);
  }
  return snodes;
}

function readNodeList(body: string, url: URL): unknown[] {
  const unreadable = `getSnodesFromSeedUrl: cannot parse content as JSON from ${url.href}`;
  let reply: { result?: { master_node_states?: unknown } | null } | null;
  try {
    reply = readJson(body);
  } catch {
    throw new Error(unreadable);
  }
  if (!reply?.result) {
    throw new Error(`getSnodesFromSeedUrl: json.result is empty from ${url.href}`);
  }
  const { master_node_states: states } = reply.result;
  if (!Array.isArray(states)) {
    throw new Error(unreadable);
  }
  return states;
}

function getSslAgentForSeedNode(host: string, isSsl: boolean): PinnedCertificate | undefined {
  if (!isSsl) {
    return undefined;
  }
  const certificate = networkSurroundings.peek()?.seedCertificates?.[host];
  if (!certificate) {
    throw new Error(`Unknown seed node: ${host}`);
  }
  return certificate;
}
