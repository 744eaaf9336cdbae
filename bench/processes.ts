/** What the processes of a program take, as Linux tells it. */
import { readdirSync, readFileSync } from 'node:fs';

const CLOCK_TICK_MS = 10;

interface Process {
  readonly parentId: number;
  readonly cpuMs: number;
  readonly isPage: boolean;
  readonly megabytes: number;
}

/** The processor time of a process and of all below it, ever since they started. */
export function readCpuMs(processId: number): number {
  return readTree(processId).reduce((sum, { cpuMs }) => sum + cpuMs, 0);
}

/** What the largest page of a program holds for itself. The browser keeps another one in store. */
export function readPageMegabytes(processId: number): number {
  const pages = readTree(processId).filter(({ isPage }) => isPage);
  return Math.max(...pages.map(({ megabytes }) => megabytes));
}

/** What all processes of a program hold for themselves. */
export function readMegabytes(processId: number): number {
  return readTree(processId).reduce((sum, { megabytes }) => sum + (megabytes || 0), 0);
}

function readTree(rootId: number): Process[] {
  const processes = new Map<number, Process>();
  for (const name of readdirSync('/proc').filter(it => /^\d+$/.test(it))) {
    try {
      processes.set(Number(name), readProcess(name));
    } catch {
      // It has just ended.
    }
  }
  const isInTree = (id: number | undefined): boolean =>
    id !== undefined && (id === rootId || isInTree(processes.get(id)?.parentId));
  return [...processes].filter(([id]) => isInTree(id)).map(([, process]) => process);
}

function readProcess(id: string): Process {
  const read = (file: string) => readFileSync(`/proc/${id}/${file}`, 'utf8');
  // The command's name comes first, in brackets, and may hold anything.
  const [, parentId, ...fields] = read('stat').replace(/.*\) /s, '').split(' ').map(Number);
  const [userTicks = 0, systemTicks = 0] = fields.slice(9);
  return {
    parentId: Number(parentId),
    cpuMs: (userTicks + systemTicks) * CLOCK_TICK_MS,
    isPage: read('cmdline').includes('--type=renderer'),
    megabytes: Number(/^RssAnon:\s+(\d+)/m.exec(read('status'))?.[1]) / 1024,
  };
}
