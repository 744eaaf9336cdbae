/** Seed nodes: where a client that knows no service node yet gets the list of all. */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { type Answer, readBody, send } from './http';
import type { Network } from './network';
import { nodeStates } from './nodes';

interface SeedRequest {
  readonly id?: unknown;
  readonly method?: unknown;
  readonly params?: { readonly fields?: unknown };
}

export async function handleSeedRequest(
  network: Network,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<void> {
  const body = (await readBody(request)).toString();
  if (request.method !== 'POST' || request.url !== '/json_rpc') {
    send(response, refuse(network, 404, `nothing at ${request.method} ${request.url}`));
    return;
  }
  let question: SeedRequest;
  try {
    question = { ...JSON.parse(body) };
  } catch {
    send(response, refuse(network, 400, 'the request is not JSON'));
    return;
  }
  if (question.method !== 'get_n_master_nodes') {
    send(response, refuse(network, 400, 'the method is not known'));
    return;
  }
  const states = nodeStates(network.nodes, question.params?.fields);
  network.log.add({ node: 'seed', method: question.method, status: 200 });
  send(response, {
    status: 200,
    type: 'application/json',
    body: JSON.stringify({
      jsonrpc: '2.0',
      id: question.id,
      result: { master_node_states: states, status: 'OK' },
    }),
  });
}

function refuse(network: Network, status: number, reason: string): Answer {
  network.log.add({ node: 'seed', method: 'unread', status, reason });
  return { status, body: reason };
}
