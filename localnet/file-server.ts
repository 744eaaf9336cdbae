/** The file server: files under decimal ids, and the version of the latest release. */
import type { FileStore } from './files';
import { base64In, parseRecord, Refusal } from './params';
import type { ServerAnswer } from './servers';

export interface Release {
  /** As "v1.2.3"; empty while there is none. */
  version: string;
}

export function createFileServer(files: FileStore, release: Release): ServerAnswer {
  return async ({ method, endpoint, body }) => {
    if (method === 'GET' && endpoint.startsWith('files/')) {
      return { status_code: 200, result: await files.read(endpoint.slice('files/'.length)) };
    }
    switch (`${method} ${endpoint}`) {
      case 'POST files':
        return {
          status_code: 200,
          result: await files.add(base64In(parseRecord(`${body}`), 'file')),
        };
      case 'GET mivra_version?platform=desktop':
        return { status_code: 200, result: release.version };
      default:
        throw new Refusal(404, `nothing at ${method} ${endpoint}`);
    }
  };
}
