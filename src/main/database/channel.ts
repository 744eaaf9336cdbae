/** Hands the main window's database jobs on to the database, and what comes of them back. */
import type { MessageHandlers } from '../../shell/main/shell';
import { getAppRootPath } from '../paths';
import { doPageJob } from './client';

interface SqlChannelSurroundings {
  readonly userDataPath: string;
  /** Deletes the two configuration files and forgets their values. */
  readonly eraseConfiguration: () => void;
}

let isSetUp = false;

export function initializeSqlChannel(
  handlers: Pick<MessageHandlers, 'onSend' | 'onRequest'>,
  { userDataPath, eraseConfiguration }: SqlChannelSurroundings,
): void {
  if (isSetUp) {
    throw new Error('sqlChannels: already initialized!');
  }
  isSetUp = true;

  handlers.onSend('sqlJob', async (window, jobId, name, ...args) =>
    window.pushFrame(await doPageJob(jobId, name, args)),
  );

  handlers.onRequest('eraseConfiguration', () => {
    try {
      eraseConfiguration();
    } catch (error) {
      console.info('sql-erase error:', error);
      throw error;
    }
  });

  handlers.onRequest('getUserDataPath', () => userDataPath);
  handlers.onRequest('getAppRootPath', getAppRootPath);
}
