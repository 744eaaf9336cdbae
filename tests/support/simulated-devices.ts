/**
 * Devices of many accounts on one network, in one process: our own code on real databases, from the buttons to the requests that
 * leave. Nodes answer late or never, and learn of messages in different orders; a device can be killed at any moment. Hours pass
 * in seconds, and the same seed brings the same events.
 */
import { createRequire } from 'node:module';
import path from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';
import { build, type Plugin } from 'esbuild';
import { sha256 } from '../../src/core/sha256';
import { answerJob } from '../../src/main/database/jobs';
import { createMessageOrder } from '../../src/main/database/message-order';
import { updateSchema } from '../../src/main/database/migrations/update-schema';
import { type Connection, setGlobalInstance } from '../../src/main/database/open-instance';
import { setConnectionRules } from '../../src/main/database/opening';
import type { Snode } from '../../src/network/snode';
import type { RetrievedMessage, StoreParams } from '../../src/network/storage-calls';
import type * as pageConnection from '../../src/shell/page/connection';
import { makeSnodes } from './network';
import type { Peer } from './peer';
import { SimulatedClock, seededRandom } from './simulated-clock';
import type { DeviceProgram } from './simulated-device';

/** What a device's program finds around it, in place of the main process and the network. */
export interface DeviceSurroundings {
  readonly database: Pick<typeof pageConnection, 'onPush' | 'send'>;
  readonly network: DeviceNetwork;
}

interface DeviceNetwork {
  readonly swarm: readonly Snode[];
  store(
    node: Snode,
    params: StoreParams,
    options?: { readonly mayLeave?: () => Promise<boolean> },
  ): Promise<string>;
  retrieve(node: Snode, lastHash: string, id: string): Promise<RetrievedMessage[]>;
}

/** Files of `src` that reach out of the program, or need what only pages have. */
const SUBSTITUTES: Readonly<Record<string, string>> = {
  'network/swarms.ts': `
    export const getSwarmFor = async () => globalThis.surroundings.network.swarm;
    export const requestSnodesForPubkey = getSwarmFor;`,
  'network/storage-calls.ts': `
    export const storeOnNode = (...args) => globalThis.surroundings.network.store(...args);
    export const retrieveNextMessages = (...args) => globalThis.surroundings.network.retrieve(...args);`,
  'messaging/sending/push-server.ts': 'export const PnServer = { notifyPnServer: async () => {} };',
  'core/perf.ts': 'export const perfStart = () => {}; export const perfEnd = () => {};',
};

const substitutes: Plugin = {
  name: 'substitutes',
  setup({ onLoad }) {
    onLoad({ filter: /\.ts$/ }, ({ path: file }) => {
      const contents = SUBSTITUTES[path.relative('src', file)];
      return contents ? { contents, loader: 'ts' } : undefined;
    });
  },
};

/** What each run of the program has for itself. All else of the process is shared. */
const OWN_GLOBALS = [
  'globalThis',
  'setTimeout',
  'clearTimeout',
  'setInterval',
  'Date',
  'performance',
  'crypto',
  'console',
  'module',
  'require',
] as const;

type OwnGlobals = Readonly<Record<(typeof OWN_GLOBALS)[number], unknown>>;

const requirePackage = createRequire(import.meta.url);

type RunProgram = (...globals: unknown[]) => void;

async function compile(): Promise<RunProgram> {
  const { outputFiles } = await build({
    entryPoints: ['tests/support/simulated-device.ts'],
    bundle: true,
    write: false,
    platform: 'node',
    format: 'cjs',
    packages: 'external',
    // Code that was made of a text cannot import.
    supported: { 'dynamic-import': false },
    logOverride: { 'empty-import-meta': 'silent' },
    plugins: [substitutes],
  });
  // Simulated time leaves none for what takes real time.
  await requirePackage('libsodium-wrappers-sumo').ready;
  return new Function(...OWN_GLOBALS, outputFiles[0]?.text ?? '') as never;
}

let compiled: Promise<RunProgram> | undefined;

interface StoredMessage extends RetrievedMessage {
  /** The account or group that it is for. */
  readonly id: string;
}

/** Nodes learn from each other of a message within this time, most of them much sooner. */
const LONGEST_GOSSIP_MS = 2000;
const LONGEST_WAY_MS = 1500;
const LOST_REQUESTS = 0.03;

export class SimulatedDevices {
  readonly clock = new SimulatedClock();
  readonly random: () => number;
  /** All that the swarms ever took. */
  readonly taken: StoredMessage[] = [];
  private readonly swarm = makeSnodes(3);
  /** By node and id, in the order in which the node got them. */
  private readonly mailboxes = new Map<string, StoredMessage[]>();

  private constructor(
    seed: number,
    private readonly runProgram: RunProgram,
  ) {
    this.random = seededRandom(seed);
  }

  static async open(seed: number): Promise<SimulatedDevices> {
    compiled ??= compile();
    return new SimulatedDevices(seed, await compiled);
  }

  pick = <T>(items: readonly T[]): T => items[Math.floor(this.random() * items.length)] as T;

  /** Completes after a while of simulated time, up to the given one. */
  waitUpTo = (ms: number): Promise<void> => this.clock.wait(Math.floor(this.random() * ms));

  /** Runs the program of a device anew. Once `isDead` says so, nothing that it began goes on. */
  run(connection: Connection, isDead: () => boolean): DeviceProgram {
    const module = { exports: {} as { program: DeviceProgram } };
    const page = {
      surroundings: {
        database: connectToDatabase(connection, isDead),
        network: this.connect(isDead),
      } satisfies DeviceSurroundings,
      networkType: 'mainnet',
      isOnline: true,
      i18n: Object.assign((key: string) => key, { getLocale: () => 'en' }),
    };
    Object.assign(globalThis, { i18n: page.i18n });
    const globals: OwnGlobals = {
      globalThis: Object.assign(Object.create(globalThis), page),
      ...this.makeClock(isDead),
      crypto: this.makeCrypto(),
      console: Object.fromEntries(Object.keys(console).map(name => [name, () => {}])),
      module,
      require: requirePackage,
    };
    this.runProgram(...OWN_GLOBALS.map(name => globals[name]));
    return module.exports.program;
  }

  private makeClock(isDead: () => boolean) {
    const { clock } = this;
    const set = (callback: (...args: unknown[]) => void, ms = 0, ...args: unknown[]) =>
      clock.set(() => isDead() || callback(...args), Math.ceil(ms));
    const repeat = (callback: () => void, ms: number) => {
      set(() => {
        callback();
        repeat(callback, ms);
      }, ms);
    };
    const now = () => clock.now;
    return {
      setTimeout: set,
      clearTimeout: (id?: number) => clock.clear(id),
      setInterval: repeat,
      performance: { now },
      Date: class extends Date {
        static override now = now;
        constructor(...[time = clock.now]: [time?: number]) {
          super(time);
        }
      },
    };
  }

  private makeCrypto() {
    const getRandomValues = (words: Uint32Array) => {
      words.forEach((_, index) => {
        words[index] = this.random() * 2 ** 32;
      });
      return words;
    };
    const randomUUID = () => getRandomValues(new Uint32Array(4)).join('-');
    return { getRandomValues, randomUUID, subtle: crypto.subtle };
  }

  private connect(isDead: () => boolean): DeviceNetwork {
    const pass = async (longestMs: number) => {
      await this.waitUpTo(longestMs);
      if (isDead()) {
        await new Promise(() => {});
      }
    };
    const travel = async () => {
      // Most are quick.
      await pass(LONGEST_WAY_MS * this.random() ** 3);
      if (this.random() < LOST_REQUESTS) {
        await pass(5000);
        throw new Error('Nobody answers');
      }
    };
    return {
      swarm: this.swarm,
      store: async (node, { pubKey: id, data, timestamp, ttl }, options) => {
        await pass(50);
        if ((await options?.mayLeave?.()) === false) {
          throw new Error('It must not leave any more');
        }
        await travel();
        const hash = String(sha256(`${id} ${timestamp} ${data}`));
        this.take(node, { id, hash, data, expiration: Number(timestamp) + Number(ttl) });
        await travel();
        return hash;
      },
      retrieve: async (node, lastHash, id) => {
        await travel();
        const mailbox = this.mailboxes.get(`${node.ip} ${id}`) ?? [];
        const messages = mailbox.slice(mailbox.findIndex(({ hash }) => hash === lastHash) + 1);
        await travel();
        return messages;
      },
    };
  }

  private take(node: Snode, message: StoredMessage): void {
    const key = `${node.ip} ${message.id}`;
    const mailbox = this.mailboxes.get(key) ?? [];
    this.mailboxes.set(key, mailbox);
    if (mailbox.some(({ hash }) => hash === message.hash)) {
      return;
    }
    mailbox.push(message);
    if (!this.taken.some(({ hash }) => hash === message.hash)) {
      this.taken.push(message);
    }
    for (const other of this.swarm.filter(it => it !== node)) {
      const delay = Math.floor(LONGEST_GOSSIP_MS * this.random() ** 3);
      this.clock.set(() => this.take(other, message), delay);
    }
  }
}

function connectToDatabase(
  connection: Connection,
  isDead: () => boolean,
): DeviceSurroundings['database'] {
  let reply: (...args: unknown[]) => void = () => {};
  return {
    onPush: (_name, listener) => {
      reply = listener as never;
    },
    send: (_name, ...job: unknown[]) => {
      if (isDead()) {
        return;
      }
      const [id, name, ...args] = structuredClone(job) as [number, string, ...unknown[]];
      // All devices share the code of the database.
      setGlobalInstance(connection);
      const { error, result } = answerJob({ id, name, args });
      const answer = structuredClone(result);
      queueMicrotask(() => isDead() || reply(id, error?.message ?? null, answer));
    },
  };
}

let emptyFile: Buffer | undefined;

function makeEmptyFile(): Buffer {
  const connection = new Database(':memory:');
  setConnectionRules(connection);
  updateSchema(connection);
  const file = connection.serialize();
  connection.close();
  return file;
}

/** Its database outlives each run of its program. */
export class SimulatedDevice {
  readonly connection: Connection;
  private runCount = 0;
  private running: DeviceProgram | undefined;

  constructor(
    private readonly world: SimulatedDevices,
    readonly name: string,
    readonly owner: Peer,
  ) {
    emptyFile ??= makeEmptyFile();
    this.connection = new Database(emptyFile);
    setConnectionRules(this.connection);
    setGlobalInstance(this.connection);
    createMessageOrder(this.connection);
  }

  get isRunning(): boolean {
    return this.running !== undefined;
  }

  get program(): DeviceProgram {
    if (!this.running) {
      throw new Error(`${this.name} does not run`);
    }
    return this.running;
  }

  async start(contacts: readonly string[]): Promise<void> {
    this.runCount += 1;
    const run = this.runCount;
    this.running = this.world.run(this.connection, () => run !== this.runCount);
    await this.running.start(this.owner, contacts);
  }

  kill(): void {
    this.runCount += 1;
    this.running = undefined;
  }

  end(): void {
    this.kill();
    this.connection.close();
  }
}
