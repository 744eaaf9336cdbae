/**
 * What a failed onion request means: for the nodes that it passed, and for the loop that may try again. An
 * `AbortRetryError` ends that loop, any other error lets it try another path.
 */
import { log } from '../core/log';
import { allowOnlyOneAtATime, hasAlreadyOneAtaTimeMatching } from '../core/promises';
import { AbortRetryError } from '../core/retry';
import {
  getKnownGuards,
  keepAnswering,
  leaveOutGuard,
  putGuardLast,
  selectGuardNodes,
  testGuardNode,
  testKnownGuard,
} from './guards';
import { memory } from './memory';
import {
  buildNewOnionPathsOneAtATime,
  dropPathStartingWithGuardNode,
  dropSnodeFromPath,
} from './paths';
import { dropSnodeFromSnodePool } from './pool';
import { ed25519Str, type OnionPath, type Snode } from './snode';
import { showIsOnline } from './status-view';
import { dropSnodeFromSwarmIfNeeded, getSwarmFromCacheOrDb, updateSwarmFor } from './swarm-cache';
import { carriesRequests } from './try-path';

export const CLOCK_OUT_OF_SYNC_MESSAGE_ERROR =
  'Your clock is out of sync with the network. Check your clock.';
export const ERROR_421_HANDLED_RETRY_REQUEST =
  '421 handled. Retry this request with a new targetNode';
const KIRV_SERVER_ERROR = 'Kirv Server error';
/** The missing node's Ed25519 key follows. */
const NEXT_NODE_NOT_FOUND_PREFIX = 'Next node not found: ';

/** At this many failures a node is dropped. A success lowers no count. */
const FAILURE_THRESHOLD = 3;

/** Where one node in five fails on purpose, so does every other trial. Ten in a row are the guard's fault. */
const MOST_RELAY_SETS = 10;

interface SwarmContext {
  /** The account or group whose swarm the request's target serves. */
  readonly associatedWith?: string;
}

interface TargetContext extends SwarmContext {
  /** The target node; absent for servers. */
  readonly destinationEd25519?: string;
}

interface RequestContext extends TargetContext {
  readonly nodePath: OnionPath;
}

/** Whether none of our guards answers. */
export function isLineSilent(): boolean {
  return hasAlreadyOneAtaTimeMatching('findGuards');
}

/**
 * A request failed, and no target sealed why: the guard may be at fault, a relay, the target, or our own line. We find out
 * ourselves. Each new guard learns our address, so nothing that the nodes behind a guard do or say may cost it.
 */
export async function findFault({
  nodePath,
  destinationEd25519,
  associatedWith,
}: RequestContext): Promise<void> {
  const guard = nodePath[0] as Snode;
  const { suspectedGuards } = memory;
  if (suspectedGuards.has(guard.pubkey_ed25519)) {
    return;
  }
  suspectedGuards.add(guard.pubkey_ed25519);
  try {
    if (!(await doesGuardAnswer(guard))) {
      return;
    }
    if (!(await carriesRequests(nodePath, destinationEd25519))) {
      await mendPath(guard);
    } else if (destinationEd25519) {
      await incrementBadSnodeCountOrDrop({ snodeEd25519: destinationEd25519, associatedWith });
    }
  } catch (error) {
    log.warn('Could not find out why a request failed:', error);
  } finally {
    suspectedGuards.delete(guard.pubkey_ed25519);
  }
}

/** When no guard answers, completes once one does. Those that keep silent while others answer serve no more. */
export async function doesGuardAnswer({ pubkey_ed25519 }: Snode): Promise<boolean> {
  const answering = await allowOnlyOneAtATime('askGuards', leaveSilentGuards);
  if (answering.length === 0) {
    await allowOnlyOneAtATime('findGuards', findGuards);
  }
  return answering.includes(pubkey_ed25519);
}

/** Gives the keys of those that answer. */
async function leaveSilentGuards(): Promise<string[]> {
  const asked = memory.guardNodes;
  const answering = await keepAnswering(asked, testKnownGuard);
  for (const guard of answering.length > 0 ? asked : []) {
    if (!answering.includes(guard)) {
      leaveOutGuard(guard);
      dropPathStartingWithGuardNode(guard);
    }
  }
  return answering.map(({ pubkey_ed25519 }) => pubkey_ed25519);
}

async function mendPath(guard: Snode): Promise<void> {
  if (!(await findRelays(guard)) && (await testGuardNode(guard))) {
    // It still answers, so the line has not gone down meanwhile.
    await putGuardLast(guard);
    dropPathStartingWithGuardNode(guard);
  }
}

async function findGuards(): Promise<void> {
  showIsOnline(false);
  await selectGuardNodes();
  await buildNewOnionPathsOneAtATime();
}

/** Gives the guard other relays until a node answers over them. */
async function findRelays(guard: Snode): Promise<boolean> {
  for (let set = 0; set < MOST_RELAY_SETS; set += 1) {
    const path = memory.onionPaths.find(([first]) => first === guard);
    if (!path || (await carriesRequests(path))) {
      return true;
    }
    for (const relay of path.slice(1)) {
      await dropSnodeFromPath(relay.pubkey_ed25519);
    }
  }
  return false;
}

/** Judges the guard's HTTP status, which any node of the path may have written. */
export function processOnionRequestErrorOnPath({
  httpStatusCode,
  text,
  ...context
}: RequestContext & { httpStatusCode: number; text: string }): void {
  if (httpStatusCode === 200) {
    return;
  }
  log.warn(`errorONpath: ${httpStatusCode} ${text}`);
  void findFault(context);
  if (httpStatusCode === 406) {
    throw new AbortRetryError(CLOCK_OUT_OF_SYNC_MESSAGE_ERROR);
  }
  if (text === KIRV_SERVER_ERROR) {
    throw new AbortRetryError(KIRV_SERVER_ERROR);
  }
  throw new Error(`Bad Path handled. Retry this request. Status: ${httpStatusCode}`);
}

/** Judges the status inside the decrypted reply, which speaks for the target node or server. */
export async function processOnionRequestErrorAtDestination({
  statusCode,
  body,
  destinationEd25519,
  associatedWith,
}: TargetContext & {
  /** Absent when the reply names none. */
  statusCode: number | undefined;
  body: unknown;
}): Promise<void> {
  if (statusCode === 200) {
    return;
  }
  log.warn(`processOnionRequestErrorAtDestination. statusCode nok: ${statusCode}: "${body}"`);
  if (statusCode === 406) {
    throw new AbortRetryError(CLOCK_OUT_OF_SYNC_MESSAGE_ERROR);
  }
  if (statusCode === 421) {
    return handle421InvalidSwarm({ snodeEd25519: destinationEd25519, associatedWith });
  }
  if (body === KIRV_SERVER_ERROR) {
    throw new AbortRetryError(KIRV_SERVER_ERROR);
  }
  if (!destinationEd25519 || statusCode === 400) {
    // The caller reads the status itself.
    return;
  }

  log.warn(`[path] Got status at destination: ${statusCode}`);
  // A node needs the other members of its swarm. Of any others it could rid us with a lie, the relays first.
  const swarm = associatedWith ? await getSwarmFromCacheOrDb(associatedWith) : [];
  const ed25519NotFound = swarm.find(node => body === `${NEXT_NODE_NOT_FOUND_PREFIX}${node}`);
  if (ed25519NotFound) {
    log.warn(`Handling NODE NOT FOUND with: ${ed25519Str(ed25519NotFound)}`);
    await dropSnode(ed25519NotFound, associatedWith);
    throw new AbortRetryError(
      `Bad Path handled. Retry this request with another targetNode. Status: ${statusCode}`,
    );
  }
  await incrementBadSnodeCountOrDrop({ snodeEd25519: destinationEd25519, associatedWith });
  throw new Error(`Bad Path handled. Retry this request. Status: ${statusCode}`);
}

/** The asked node says that it doesn't serve the id. Who does is asked anew: it could name nodes of its own. */
async function handle421InvalidSwarm({
  snodeEd25519,
  associatedWith,
}: SwarmContext & { snodeEd25519: string | undefined }): Promise<never> {
  if (!snodeEd25519 || !associatedWith) {
    throw new Error('status 421 without a final destination or no associatedWith makes no sense');
  }
  log.warn(`Invalidating swarm for ${ed25519Str(associatedWith)}`);
  await updateSwarmFor(associatedWith, []);
  await incrementBadSnodeCountOrDrop({ snodeEd25519, associatedWith });
  throw new AbortRetryError(ERROR_421_HANDLED_RETRY_REQUEST);
}

async function incrementBadSnodeCountOrDrop({
  snodeEd25519,
  associatedWith,
}: SwarmContext & { snodeEd25519: string }): Promise<void> {
  const failures = (memory.snodeFailureCount.get(snodeEd25519) ?? 0) + 1;
  memory.snodeFailureCount.set(snodeEd25519, failures);
  if (failures < FAILURE_THRESHOLD) {
    log.warn(
      `Couldn't reach snode at: ${ed25519Str(snodeEd25519)}; setting his failure count to ${failures}`,
    );
    return;
  }
  log.warn(`Failure threshold reached for snode: ${ed25519Str(snodeEd25519)}; dropping it.`);
  await dropSnode(snodeEd25519, associatedWith);
}

/** Of guards we judge ourselves: they only leave the swarm. */
async function dropSnode(snodeEd25519: string, associatedWith: string | undefined): Promise<void> {
  if (associatedWith) {
    await dropSnodeFromSwarmIfNeeded(associatedWith, snodeEd25519);
  }
  memory.snodeFailureCount.set(snodeEd25519, 0);
  if (!(await getKnownGuards()).some(guard => guard.pubkey_ed25519 === snodeEd25519)) {
    await dropSnodeFromSnodePool(snodeEd25519);
    await dropSnodeFromPath(snodeEd25519);
  }
}
