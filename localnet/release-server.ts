/** Serves the folder in which releases lie, as any web server would. */
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import http from 'node:http';
import path from 'node:path';
import { pipeline } from 'node:stream/promises';

export function createReleaseServer(folder: string): http.Server {
  return http.createServer(async (request, response) => {
    // Only names: nothing outside the folder can be asked for.
    const file = path.join(folder, path.posix.basename(request.url ?? ''));
    const status = await stat(file).catch(() => undefined);
    if (!status?.isFile()) {
      response.writeHead(404).end();
      return;
    }
    response.writeHead(200, { 'Content-Length': status.size });
    // Clients may break off.
    await pipeline(createReadStream(file), response).catch(() => {});
  });
}
