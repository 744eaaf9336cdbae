/** The main process's part in the attachments folder: making it, emptying it, and deleting files that nothing needs. */
import { mkdirSync, rmSync } from 'node:fs';
import { readdir, rm } from 'node:fs/promises';
import path from 'node:path';
import { ATTACHMENTS_FOLDER } from '../core/constants';
import type { MessageHandlers } from '../shell/main/shell';
import { callDatabase } from './database/client';

let isSetUp = false;

export function initAttachmentsChannel(
  handlers: Pick<MessageHandlers, 'onRequest'>,
  { userDataPath }: { readonly userDataPath: string },
): void {
  if (isSetUp) {
    throw new Error('initialze: Already initialized!');
  }
  isSetUp = true;
  console.log('Ensure attachments directory exists');
  mkdirSync(getAttachmentsPath(userDataPath), { recursive: true });

  handlers.onRequest('eraseAttachments', () => {
    try {
      eraseAttachments(userDataPath);
    } catch (error) {
      console.info('erase attachments error:', error);
      throw error;
    }
  });

  handlers.onRequest('deleteOrphanedAttachments', async () => {
    try {
      await deleteOrphanedAttachments(getAttachmentsPath(userDataPath));
    } catch (error) {
      console.info('cleanup orphaned attachments error:', error);
      throw error;
    }
  });
}

function getAttachmentsPath(userDataPath: string): string {
  return path.join(userDataPath, ATTACHMENTS_FOLDER);
}

/** The next file that is written makes the folder anew. */
function eraseAttachments(userDataPath: string): void {
  rmSync(getAttachmentsPath(userDataPath), { recursive: true, force: true });
}

async function deleteOrphanedAttachments(root: string): Promise<void> {
  const orphans = await callDatabase('removeKnownAttachments', await listFiles(root));
  for (const orphan of orphans) {
    await rm(path.join(root, orphan), { force: true });
  }
  console.log(`deleteAll: deleted ${orphans.length} files`);
}

/** Every file at any depth, as stored records name it: by its path below the root, with "/" on every system. */
async function listFiles(root: string): Promise<string[]> {
  const entries = await readdir(root, { recursive: true, withFileTypes: true });
  return entries
    .filter(entry => !entry.isDirectory())
    .map(entry => path.relative(root, path.join(entry.parentPath, entry.name)))
    .map(file => file.split(path.sep))
    .filter(names => !names.some(name => name.startsWith('.')))
    .map(names => names.join('/'));
}
