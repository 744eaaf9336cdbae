/**
 * The road of a message beside the HTTPS requests that it cannot do without: bare ones, to the same nodes, on connections
 * that are kept alive. The nodes run in a process of their own. Most rows give them a distance, as real ones have; the
 * rows without one show what the layers themselves cost.
 */
import { toHex } from '../src/core/encoding';
import { startUtilsWorker } from '../src/core/worker/bridge';
import { forgetNetwork, memory } from '../src/network/memory';
import { getOnionPath } from '../src/network/paths';
import { SwarmPolling } from '../src/network/polling';
import { snodeRpc } from '../src/network/rpc';
import { NODE_LIST_PARAMS, type Snode } from '../src/network/snode';
import { networkSurroundings } from '../src/network/surroundings';
import { nodeHttpClient } from '../src/shell/main/http-client';
import { fillPart } from '../tests/support/fill-part';
import { createMemoryNetworkStore } from '../tests/support/network';
import { joinNetwork } from '../tests/support/network-client';
import { makeIdentity } from '../tests/support/peer';
import { bundleUtilsWorker } from '../tests/support/utils-worker';
import type { BenchGroup } from './harness';
import { startNodes } from './nodes';

/** From hop to hop. Real nodes are further away. */
const DISTANCE_MS = 10;
const CALLS_AT_ONCE = 50;

export async function network(): Promise<BenchGroup> {
  const nodes = await startNodes();
  await nodes.setDistance(DISTANCE_MS);
  const identity = await makeIdentity();
  const store = joinNetwork(nodes, identity);
  startUtilsWorker.fill(await bundleUtilsWorker());
  fillPart(networkSurroundings, { handleRequest: async () => {} });
  fillPart(networkSurroundings, { conversations: { get: () => undefined, getAll: () => [] } });

  const onionPath = await getOnionPath();
  const target = memory.snodePool.find(snode => !memory.onionPaths.flat().includes(snode)) as Snode;
  const call = { method: 'get_mnodes_for_pubkey', params: { pubKey: toHex(identity.pubKey) } };
  const callTarget = () => snodeRpc({ ...call, targetNode: target });

  const askDirectly = (snode: Snode) =>
    post(`https://${snode.ip}:${snode.port}/storage_rpc/v1`, call);
  const askEachHop = async () => {
    for (const hop of [...onionPath, target]) {
      await askDirectly(hop);
    }
  };
  /** Where our swarm is, and what it holds for us. */
  const askTwice = async () => {
    await askEachHop();
    await askEachHop();
  };

  const callsAtOnce = {
    work: `${CALLS_AT_ONCE} storage calls at once`,
    // The one worker puts their 200 layers on one after another.
    aim: 2.5,
    ours: () => Promise.all(Array.from({ length: CALLS_AT_ONCE }, callTarget)),
    floor: () => Promise.all(Array.from({ length: CALLS_AT_ONCE }, askEachHop)),
  };

  return {
    cases: [
      {
        work: 'a storage call through three hops',
        aim: 1.3,
        runs: 100,
        ours: callTarget,
        floor: askEachHop,
      },
      callsAtOnce,
      {
        work: 'start to first finished poll, with a stored pool',
        aim: 1.3,
        ours: () => {
          forgetNetwork();
          fillPart(networkSurroundings, { store });
          return new SwarmPolling().pollForAllKeys();
        },
        floor: askTwice,
      },
      {
        work: 'start to first finished poll of a new installation',
        aim: 1.3,
        ours: () => {
          forgetNetwork();
          fillPart(networkSurroundings, { store: createMemoryNetworkStore() });
          return new SwarmPolling().pollForAllKeys();
        },
        floor: async () => {
          const [seed] = nodes.configuration.seedNodes.mainnet;
          await post(`${seed}/json_rpc`, {
            method: 'get_n_master_nodes',
            params: NODE_LIST_PARAMS,
          });
          // The guards are tested side by side.
          await Promise.all(onionPath.map(askDirectly));
          await askTwice();
        },
      },
      {
        work: 'a storage call through three hops, without distance',
        prepare: () => nodes.setDistance(0),
        // Four layers are put on here and taken off there. Beside requests that go nowhere, that is most of the work.
        aim: 2.5,
        runs: 500,
        ours: callTarget,
        floor: askEachHop,
      },
      { ...callsAtOnce, work: `${callsAtOnce.work}, without distance` },
    ],
    end: nodes.end,
  };
}

function post(url: string, call: object) {
  const body = JSON.stringify({ jsonrpc: '2.0', id: '0', ...call });
  return nodeHttpClient({ url, method: 'POST', body, tls: 'any-certificate' });
}
