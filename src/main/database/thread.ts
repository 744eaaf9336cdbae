/**
 * The program of the database's thread. It does one job after another, in the order they came, and between them what the
 * start has left for later.
 */
import { type MessagePort, parentPort } from 'node:worker_threads';
import { toLogText } from '../../core/log-text';
import { sleepFor } from '../../core/promises';
import { configureRedaction } from '../../core/redact';
import { getAppRootPath } from '../paths';
import type { DatabaseNews } from './client';
import { endInspection, inspect } from './inspection';
import { answerJob, type DatabaseJob, type DatabaseReply, toDatabaseError } from './jobs';
import { getOpenFile, keepHouseForAMoment, repair } from './start';

/** As long as a job came within this time, others may follow. Upkeep then takes only a small part of the thread. */
const BUSY_MS = 200;
const PAUSE_MS = 50;

/** Before these, nobody else may have the file open. */
const CLOSING_JOBS: ReadonlySet<string> = new Set(['close', 'setSQLPassword']);

const port = parentPort as MessagePort;
const send = (message: DatabaseReply | DatabaseNews) => port.postMessage(message);

configureRedaction(getAppRootPath(), process.env.NODE_APP_INSTANCE);
for (const level of ['debug', 'info', 'warn', 'error'] as const) {
  console[level] = (...args: unknown[]) => send({ log: [level, toLogText(args)] });
}
console.log = console.info;

let jobs = Promise.resolve();
let lastJobAt = 0;
let isKeepingHouse = false;
let isInspected = false;

port.on('message', (job: DatabaseJob) => {
  jobs = jobs.then(() => answer(job));
});

async function answer(job: DatabaseJob): Promise<void> {
  if (CLOSING_JOBS.has(job.name)) {
    await endInspection();
  }
  send(answerJob(job));
  lastJobAt = performance.now();
  // The window's first answer comes before all else.
  if (job.pageJobId !== undefined && !isKeepingHouse) {
    keepHouse();
  }
}

async function keepHouse(): Promise<void> {
  isKeepingHouse = true;
  try {
    do {
      await pause();
    } while (keepHouseForAMoment());
  } catch (error) {
    console.error('What the start had left for later failed:', error);
  }
  if (!isInspected) {
    isInspected = true;
    await inspectFile();
  }
  isKeepingHouse = false;
}

async function pause(): Promise<void> {
  const isBusy = performance.now() - lastJobAt < BUSY_MS;
  await sleepFor(isBusy ? PAUSE_MS : 0);
}

async function inspectFile(): Promise<void> {
  const file = getOpenFile();
  const damage = file && (await inspect(file));
  if (!damage) {
    return;
  }
  console.error('The database is damaged. What can be built anew is built anew:', damage);
  try {
    repair();
  } catch (error) {
    send({ damage: toDatabaseError(error) });
  }
}
