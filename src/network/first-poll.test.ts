/** How soon a user has their messages whose program knows an outdated network, or is kept from most of it. */
import { expect, test, vi } from 'vitest';
import { SimulatedClock, seededRandom } from '../../tests/support/simulated-clock';
import { joinSimulatedNetwork, SimulatedNetwork } from '../../tests/support/simulated-network';
import { DURATION } from '../core/constants';
import { setLogOutput } from '../core/log';
import { forgetNetwork } from './memory';
import { SwarmPolling } from './polling';

let network: SimulatedNetwork;
vi.mock('../core/worker/bridge', () => ({
  callUtilsWorker: (job: string, ...args: unknown[]) => network.work(job, ...args),
}));
setLogOutput(() => undefined);

const STARTS = 40;

/** Gives the seconds. */
async function startAnew(seed: number, changeNetwork: () => void): Promise<number> {
  const clock = new SimulatedClock();
  clock.install();
  const random = seededRandom(seed);
  network = new SimulatedNetwork(clock, random, ({ behave }) => behave(), {});
  joinSimulatedNetwork(network, random);
  const live = async () => {
    forgetNetwork();
    await new SwarmPolling().pollForAllKeys();
    changeNetwork();

    forgetNetwork();
    const start = clock.now;
    let reachedAt = 0;
    network.onRetrieve = () => {
      reachedAt ||= clock.now;
    };
    const polling = new SwarmPolling();
    while (reachedAt === 0) {
      await polling.pollForAllKeys().catch(() => undefined);
      await clock.wait(5 * DURATION.SECONDS);
    }
    // What still runs belongs to this clock.
    await clock.wait(10 * DURATION.MINUTES);
    return (reachedAt - start) / DURATION.SECONDS;
  };
  return clock.run(live());
}

const blockMost = () => {
  for (const node of network.nodes) {
    node.state = network.chance(0.7) ? 'blocked' : 'up';
  }
};

test.each<[string, () => void, number, number]>([
  ['a third of the nodes were replaced', () => network.replaceNodes(0.3), 5, 20],
  ['a firewall blocks most nodes', blockMost, 10, 180],
])('messages come soon where %s', async (_, changeNetwork, usually, atMost) => {
  const seconds: number[] = [];
  for (let seed = 1; seed <= STARTS; seed += 1) {
    seconds.push(await startAnew(seed, changeNetwork));
  }
  seconds.sort((one, other) => one - other);
  expect(seconds[STARTS / 2]).toBeLessThan(usually);
  expect(seconds.at(-1)).toBeLessThan(atMost);
});
