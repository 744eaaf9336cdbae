/** An hour on a line that leads to no node though the browser believes in a network, as in a hotel before the user has logged in there. */
import { expect, test, vi } from 'vitest';
import { fillPart } from '../../tests/support/fill-part';
import { SimulatedClock, seededRandom } from '../../tests/support/simulated-clock';
import {
  joinSimulatedNetwork,
  type Line,
  SIMULATED_ID,
  SimulatedNetwork,
} from '../../tests/support/simulated-network';
import { DURATION } from '../core/constants';
import { setLogOutput } from '../core/log';
import { httpClient } from '../shell/http';
import { forgetNetwork } from './memory';
import { SwarmPolling } from './polling';
import { type NetworkStatusView, networkSurroundings } from './surroundings';

const GROUPS = Array.from({ length: 10 }, (_, index) => `c7${String(20 + index).repeat(32)}`);

let network: SimulatedNetwork;
vi.mock('../core/worker/bridge', () => ({
  callUtilsWorker: (job: string, ...args: unknown[]) => network.work(job, ...args),
}));

/** Of warnings, the page leaves out those that come round and round. */
const info = vi.fn();
setLogOutput((level, args) => level === 'info' && info(...args));

test.each<Line>(['unplugged', 'silent', 'portal'])(
  'on a line that is down (%s) we ask seldom, and soon for everything once it is up',
  async line => {
    forgetNetwork();
    const clock = new SimulatedClock();
    clock.install();
    const random = seededRandom(1);
    network = new SimulatedNetwork(clock, random, situation => situation.behave(), {});
    joinSimulatedNetwork(network, random);
    const conversations = GROUPS.map(id => ({
      id,
      activeAt: clock.now,
      isMediumGroup: true,
      isBlocked: false,
      hasLeftOrWasKicked: false,
    }));
    const statusView: NetworkStatusView = {
      isOnline: false,
      snodePaths: [],
      updateIsOnline: isOnline => Object.assign(statusView, { isOnline }),
      updateOnionPaths: () => {},
    };
    fillPart(networkSurroundings, {
      statusView,
      conversations: {
        get: id => conversations.find(group => group.id === id),
        getAll: () => conversations,
      },
    });
    const ask = vi.fn(httpClient.get());
    httpClient.fill(ask);
    const reached = new Set<string>();
    network.onRetrieve = id => reached.add(id);

    const polling = new SwarmPolling();
    const live = async () => {
      await polling.start();
      await clock.wait(DURATION.MINUTES);
      network.line = line;
      await clock.wait(DURATION.MINUTES);
      ask.mockClear();
      info.mockClear();
      await clock.wait(DURATION.HOURS);
      const counts = { requests: ask.mock.calls.length, lines: info.mock.calls.length };
      network.line = 'up';
      reached.clear();
      await clock.wait(20 * DURATION.SECONDS);
      polling.stop();
      return counts;
    };

    const { requests, lines } = await clock.run(live());
    expect(requests).toBeLessThan(6000);
    expect(lines).toBeLessThan(200);
    expect(reached).toEqual(new Set([SIMULATED_ID, ...GROUPS]));
  },
);
