/** The main process's end of the database jobs: runs what the main window asks for and sends back what comes of it. */
import type { MessageHandlers } from '../../shell/main/shell';
import { getAppRootPath } from '../paths';
import { pageOperations } from './sql-node';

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

  handlers.onSend('sqlJob', (window, jobId, name, ...args) => {
    try {
      window.push('sqlReply', jobId, null, run(name, args));
    } catch (error) {
      const errorText = (error instanceof Error && error.stack) || String(error);
      console.info(`sql channel error with call ${name}: ${errorText}`);
      try {
        window.push('sqlReply', jobId, errorText, null);
      } catch (sendError) {
        console.error(`sql channel: sending the error reply of ${name} failed:`, sendError);
      }
    }
  });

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

function run(name: string, args: readonly unknown[]): unknown {
  const operation = Object.hasOwn(pageOperations, name) && Reflect.get(pageOperations, name);
  if (!operation) {
    throw new Error(`sql channel: ${name} is not an available function`);
  }
  return operation(...args);
}
