/** Starts the program as its user does, and looks into it from outside. */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import os from 'node:os';
import path from 'node:path';
import type { Browser, Page } from 'puppeteer-core';
import type { NetworkFile } from '../../../src/core/network-file';
import {
  createInspectableBrowser,
  eventually,
  findPage,
  inspectBrowser,
  killBrowser,
} from './inspector';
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
  links: { website: '', privacy: '', terms: '', support: '', releaseNotes: '' },
};

const programs: Program[] = [];
const homes: string[] = [];

export class Program {
  private constructor(
    private readonly child: ChildProcess,
    readonly userDataPath: string,
    readonly browser: Browser,
    /** The exit code. */
    readonly ended: Promise<number | null>,
  ) {}

  /** `home` stands in for the user's own folder: a second start with the same one is the same account. */
  static async start(home: string, env: NodeJS.ProcessEnv = {}): Promise<Program> {
    const child = spawn(process.execPath, ['build-road/main/main.mjs'], {
      env: {
        ...process.env,
        NODE_ENV: 'development',
        HOME: home,
        XDG_CONFIG_HOME: home,
        APPDATA: home,
        MIVRA_BROWSER: createInspectableBrowser(home),
        MIVRA_NETWORK: path.join(home, 'network.json'),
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
    const userDataPath = await Promise.race([failed, eventually(() => findUserDataPath(output))]);
    const browser = await Promise.race([failed, inspectBrowser(userDataPath)]);
    const program = new Program(child, userDataPath, browser, ended);
    programs.push(program);
    return program;
  }

  /** The page of a window, as soon as it is open: "main", "password", "about" or "debug-log". */
  page(name: string): Promise<Page> {
    return findPage(this.browser, `${name}.html`);
  }

  /** Runs a function in a page with the page's own modules. It must not refer to anything around it. */
  async run<Args extends unknown[], Result>(
    page: Page,
    action: (modules: typeof PageModules, ...args: Args) => Result,
    ...args: Args
  ): Promise<Awaited<Result>> {
    const call = `(${action})(modules, ...${JSON.stringify(args)})`;
    return (await page.evaluate(
      `import('/page-modules.js').then(modules => ${call})`,
    )) as Awaited<Result>;
  }

  readLog(): Promise<string> {
    return readFile(path.join(this.userDataPath, 'logs', 'log.log'), 'utf8');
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

/** A new user's folder. */
export async function createHome(): Promise<string> {
  const home = await mkdtemp(path.join(os.tmpdir(), 'mivra-road-'));
  homes.push(home);
  await writeFile(path.join(home, 'network.json'), JSON.stringify(NO_NETWORK));
  return home;
}

/** Ends all programs that still run, and removes the folders of their users. */
export async function endPrograms(): Promise<void> {
  await Promise.all(programs.splice(0).map(program => program.quit()));
  for (const home of homes.splice(0)) {
    // The browser of a program that failed or started itself again may still be ending.
    await eventually(() => rm(home, { recursive: true, force: true }));
  }
}

function findUserDataPath(output: string): string {
  const [, userDataPath] = /^userData: (.+)$/m.exec(output) ?? [];
  if (!userDataPath) {
    throw new Error(`The program named no user-data folder:\n${output}`);
  }
  return userDataPath;
}
