/**
 * Keeps a network across restarts: one file with the keys and ports of its nodes, and one with a
 * line for each message stored or deleted and for each name.
 */
import { appendFileSync, closeSync, openSync } from 'node:fs';
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import path from 'node:path';
import type { Message } from './messages';
import type { NameRecord } from './names';
import type { ServerHost } from './servers';

export type JournalEntry =
  | { readonly message: Message }
  | { readonly deleted: readonly string[] }
  | { readonly nameHash: string; readonly record: NameRecord };

/** Secret keys in hex. */
export interface Identity {
  readonly nodes: readonly { ed25519: string; x25519: string; port: number }[];
  /** X25519 keys. */
  readonly servers: Readonly<Record<ServerHost, string>>;
}

export class Journal {
  readonly #file: number;

  constructor(file: string) {
    this.#file = openSync(file, 'a');
  }

  /** Returns when it is written: what a client is told of must outlive a network that is killed. */
  write(entry: JournalEntry): void {
    appendFileSync(this.#file, `${JSON.stringify(entry)}\n`);
  }

  close(): void {
    closeSync(this.#file);
  }
}

export interface Memory {
  readonly messages: readonly Message[];
  readonly names: ReadonlyMap<string, NameRecord>;
  readonly journal: Journal;
}

/** Reads what is still alive and writes the file anew with only that. */
export async function openJournal(directory: string): Promise<Memory> {
  await mkdir(directory, { recursive: true });
  const file = path.join(directory, 'journal.jsonl');
  const messages = new Map<string, Message>();
  const names = new Map<string, NameRecord>();
  for (const entry of entriesIn(await readIfThere(file))) {
    if ('message' in entry) {
      messages.set(entry.message.hash, entry.message);
    } else if ('deleted' in entry) {
      entry.deleted.forEach(hash => void messages.delete(hash));
    } else {
      names.set(entry.nameHash, entry.record);
    }
  }
  const alive = [...messages.values()].filter(({ expiration }) => expiration > Date.now());
  const entries: JournalEntry[] = [
    ...alive.map(message => ({ message })),
    ...[...names].map(([nameHash, record]) => ({ nameHash, record })),
  ];
  await replaceFile(file, entries.map(entry => `${JSON.stringify(entry)}\n`).join(''));
  return { messages: alive, names, journal: new Journal(file) };
}

export async function readIdentity(directory: string): Promise<Identity | undefined> {
  const text = await readIfThere(identityFile(directory));
  return text === '' ? undefined : (JSON.parse(text) as Identity);
}

export function writeIdentity(directory: string, identity: Identity): Promise<void> {
  return replaceFile(identityFile(directory), JSON.stringify(identity, null, 2));
}

/** Whoever reads the file meanwhile finds it whole, old or new. */
export async function replaceFile(file: string, text: string): Promise<void> {
  await mkdir(path.dirname(file), { recursive: true });
  const draft = `${file}.${process.pid}.draft`;
  await writeFile(draft, text, { mode: 0o600 });
  await rename(draft, file);
}

function identityFile(directory: string): string {
  return path.join(directory, 'identity.json');
}

async function readIfThere(file: string): Promise<string> {
  try {
    return await readFile(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') {
      return '';
    }
    throw error;
  }
}

function entriesIn(text: string): JournalEntry[] {
  const lines = text.split('\n');
  // The last line lacks its end when the network was killed while writing it.
  return lines.slice(0, -1).map(line => JSON.parse(line) as JournalEntry);
}
