/** Starts the program as its user does, and looks into it from outside. */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Browser, Page } from 'puppeteer-core';
import { expect } from 'vitest';
import { type LocalNetwork, type LocalNetworkOptions, startLocalNetwork } from '../../../localnet';
import type { NetworkFile } from '../../../src/core/network-file';
import {
  createInspectableBrowser,
  eventually,
  findPage,
  inspectBrowser,
  killBrowser,
} from './inspector';
import { ownerOf } from './ordinary-user';
import type * as PageModules from './page-modules';

const SERVER = { url: 'http://server.test', publicKey: '' };
/** The program starts without a network that answers. */
const NO_NETWORK: NetworkFile = {
  seedNodes: { mainnet: ['http://127.0.0.1:9'], testnet: [] },
  seedCertificates: {},
  fileServer: SERVER,
  roomServer: SERVER,
  pushServer: SERVER,
  iceServers: [],
  explorer: { mainnet: '', testnet: '' },
  links: {
    website: '',
    privacy: 'https://mivra.example/privacy',
    terms: '',
    support: '',
    releaseNotes: '',
  },
};

/** In milliseconds: so late comes, at most, what reaches the main process. Shows tests that depend on an order of events. */
const LATENESS = process.env.MIVRA_LATE_MESSAGES;
const LATE_MESSAGES = pathToFileURL('tests/road/support/late-messages.mjs');

/** Of each program's log. */
const SHOWN_LINES = 30;

const programs: Program[] = [];
const homes: string[] = [];
const networks: LocalNetwork[] = [];

export class Program {
  private constructor(
    private readonly child: ChildProcess,
    readonly userDataPath: string,
    readonly browser: Browser,
    /** The exit code. */
    readonly ended: Promise<number | null>,
  ) {}

  /**
   * `home` stands in for the user's own folder: a second start with the same one is the same account. Whoever owns it
   * runs the program. One that cannot use its folder has its browser in another one, which `findFolder` then finds. An
   * installed copy has a command of its own.
   */
  static async start(
    home: string,
    env: NodeJS.ProcessEnv = {},
    findFolder: (output: string) => string = findUserDataPath,
    [command, ...args]: readonly [string, ...string[]] = [
      process.execPath,
      'build-road/main/main.mjs',
    ],
  ): Promise<Program> {
    const child = spawn(command, args, {
      ...ownerOf(home),
      env: {
        ...process.env,
        NODE_ENV: 'development',
        HOME: home,
        XDG_CONFIG_HOME: home,
        APPDATA: home,
        MIVRA_BROWSER:
          env.MIVRA_BROWSER ?? createInspectableBrowser(home, '--use-fake-device-for-media-stream'),
        MIVRA_NETWORK: path.join(home, 'network.json'),
        ...(LATENESS && { NODE_OPTIONS: `--import=${LATE_MESSAGES}` }),
        ...env,
      },
      stdio: ['ignore', 'pipe', 'pipe'],
    });
    let output = '';
    for (const stream of [child.stdout, child.stderr]) {
      stream.on('data', text => {
        output += text;
      });
    }
    const ended = new Promise<number | null>(resolve => child.once('exit', resolve));
    const failed = ended.then(code => {
      throw new Error(`The program ended with code ${code}:\n${output}`);
    });
    const userDataPath = await Promise.race([failed, eventually(() => findFolder(output))]);
    const browser = await Promise.race([failed, inspectBrowser(userDataPath)]);
    const program = new Program(child, userDataPath, browser, ended);
    programs.push(program);
    return program;
  }

  /** The page of a window, as soon as it is open: "main", "password", "about" or "debug-log". */
  async page(name: string): Promise<Page> {
    const page = await findPage(this.browser, `${name}.html`);
    await collectWarnings(page);
    return page;
  }

  /** Runs a function in a page with the page's own modules. It must not refer to anything around it. */
  async run<Args extends unknown[], Result>(
    page: Page,
    action: (modules: typeof PageModules, ...args: Args) => Result,
    ...args: Args
  ): Promise<Awaited<Result>> {
    const call = `(${action})(modules, ...${JSON.stringify(args)})`;
    return (await page.evaluate(
      // The page holds on to both: its collector may take a promise that nobody else waits for.
      `globalThis.latestRun = (globalThis.pageModules ??= import('/page-modules.js')).then(modules => ${call})`,
    )) as Awaited<Result>;
  }

  /** The main process's. Its browser's are below it. */
  get processId(): number {
    return Number(this.child.pid);
  }

  readLog(): Promise<string> {
    return readFile(path.join(this.userDataPath, 'logs', 'log.log'), 'utf8');
  }

  /** The texts of the log lines that begin with `prefix`, in their order. */
  async findLogLines(prefix: string): Promise<string[]> {
    const lines = (await this.readLog()).trim().split('\n');
    return lines
      .map(line => JSON.parse(line).msg)
      .filter((text: string) => text.startsWith(prefix));
  }

  /** Its browser lives on for a moment. */
  async kill(): Promise<void> {
    this.child.kill('SIGKILL');
    await this.ended;
  }

  killBrowser(): Promise<void> {
    return killBrowser(this.browser);
  }

  /** As when the terminal that started it is closed. */
  closeOutput(): void {
    this.child.stdout?.destroy();
    this.child.stderr?.destroy();
  }

  /** Ends it in order, if it still runs. */
  async quit(): Promise<number | null> {
    this.child.kill('SIGTERM');
    return this.ended;
  }
}

/** A new user's folder. Without a network the user is offline. */
export async function createHome(network?: Pick<LocalNetwork, 'configuration'>): Promise<string> {
  const home = await mkdtemp(path.join(os.tmpdir(), 'mivra-road-'));
  homes.push(home);
  const configuration = network?.configuration ?? NO_NETWORK;
  await writeFile(path.join(home, 'network.json'), JSON.stringify(configuration));
  return home;
}

export async function startNetwork(options?: LocalNetworkOptions): Promise<LocalNetwork> {
  const network = await startLocalNetwork(options);
  networks.push(network);
  return network;
}

/** React's, which the development build writes on the console; our own lines begin with their level. */
const warnings: string[] = [];

async function collectWarnings(page: Page): Promise<void> {
  const session = await page.createCDPSession();
  session.on('Runtime.consoleAPICalled', ({ type, args }) => {
    const [first, ...others] = args.map(({ value, description }) => String(value ?? description));
    if (type === 'error' && !/^(ERROR|FATAL)$/.test(first ?? '')) {
      warnings.push([first, ...others].join(' '));
    }
  });
  // It also brings what came before.
  await session.send('Runtime.enable');
}

/** Ends all programs and networks that still run, and removes the folders of the users. Fails if a page had a warning. */
export async function endPrograms(): Promise<void> {
  const ending = programs.splice(0);
  await Promise.all(ending.map(program => program.quit()));
  if (process.env.VITEST) {
    await Promise.all(ending.map(tellLatest));
  }
  await Promise.all(networks.splice(0).map(network => network.close()));
  for (const home of homes.splice(0)) {
    // The browser of a program that failed or started itself again may still be ending.
    await eventually(() => rm(home, { recursive: true, force: true }));
  }
  expect(warnings.splice(0)).toEqual([]);
}

/** The test runner shows it only where a test failed. On another machine it is all that is left of the program. */
async function tellLatest(program: Program): Promise<void> {
  const log = await program.readLog().catch(() => 'It has no log.');
  const lines = log.trim().split('\n').slice(-SHOWN_LINES);
  console.log([`The end of the program ${program.processId}:`, ...lines].join('\n'));
}

export function findUserDataPath(output: string): string {
  const [, userDataPath] = /^The log: (.+).logs.log\.log$/m.exec(output) ?? [];
  if (!userDataPath) {
    throw new Error(`The program named no user-data folder:\n${output}`);
  }
  return userDataPath;
}
