/**
 * Keeps a network across restarts: one file with the keys and ports of its nodes, one with a line for
 * each message stored or deleted and for each name, and one with a line for each change of a room.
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

export class Journal<Entry> {
  readonly #file: number;

  constructor(file: string) {
    this.#file = openSync(file, 'a');
  }

  /** Returns when it is written: what a client is told of must outlive a network that is killed. */
  write(entry: Entry): void {
    appendFileSync(this.#file, `${JSON.stringify(entry)}\n`);
  }

  close(): void {
    closeSync(this.#file);
  }
}

export interface Memory {
  readonly messages: readonly Message[];
  readonly names: ReadonlyMap<string, NameRecord>;
  readonly journal: Journal<JournalEntry>;
}

/** Reads what is still alive and writes the file anew with only that. */
export async function openJournal(directory: string): Promise<Memory> {
  const messages = new Map<string, Message>();
  const names = new Map<string, NameRecord>();
  const journal = await reopen<JournalEntry>(path.join(directory, 'journal.jsonl'), entries => {
    for (const entry of entries) {
      if ('message' in entry) {
        messages.set(entry.message.hash, entry.message);
      } else if ('deleted' in entry) {
        entry.deleted.forEach(hash => void messages.delete(hash));
      } else {
        names.set(entry.nameHash, entry.record);
      }
    }
    for (const { hash, expiration } of messages.values()) {
      if (expiration <= Date.now()) {
        messages.delete(hash);
      }
    }
    return [
      ...[...messages.values()].map(message => ({ message })),
      ...[...names].map(([nameHash, record]) => ({ nameHash, record })),
    ];
  });
  return { messages: [...messages.values()], names, journal };
}

/** Hands over the entries of a file, and goes on writing after those that are to stay. */
export async function reopen<Entry>(
  file: string,
  read: (entries: readonly Entry[]) => readonly Entry[],
): Promise<Journal<Entry>> {
  const lines = (await readIfThere(file)).split('\n');
  // The last line lacks its end when the network was killed while writing it.
  const kept = read(lines.slice(0, -1).map(line => JSON.parse(line) as Entry));
  await replaceFile(file, kept.map(entry => `${JSON.stringify(entry)}\n`).join(''));
  return new Journal(file);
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
