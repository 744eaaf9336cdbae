/** The control address: what tests do to a network by functions, for people and other processes. */
import http from 'node:http';
import { readBody, send } from './http';
import type { Faults, LocalNetwork, RoomChanges } from './index';

/** What people write by hand: a member that is missing or wrong makes its command fail. */
interface Params {
  readonly node: string;
  readonly faults?: Faults;
  readonly gone: boolean;
  readonly id: string;
  readonly name: string;
  readonly form?: 'current' | 'older';
  readonly kind: keyof RoomChanges;
  readonly value: never;
  readonly version: string;
}

/**
 * What a command returns becomes the JSON of the answer; one that returns nothing is answered with
 * {}.
 */
type Command = (network: LocalNetwork, params: Params) => unknown;

/**
 * The key is the method, a space and the whole URL, so a query makes a path unknown: "GET
 * /log?x=1" finds nothing.
 */
const COMMANDS: Readonly<Record<string, Command>> = {
  'GET /nodes': network => network.nodes,
  'GET /log': network => network.log,
  'POST /faults': (network, { node, faults = {} }) => {
    // The types say nothing about parsed JSON. The check throws before the network has changed, so
    // one wrong fault keeps out the others sent with it.
    checkFaults(faults);
    network.setFaults(node, faults);
  },
  'POST /gone': (network, { gone }) => {
    // The text "false" would count as true further on, so only real booleans pass.
    if (typeof gone !== 'boolean') {
      throw new Error('"gone" is neither true nor false');
    }
    network.setGone(gone);
  },
  'POST /move-swarm': (network, { id }) => network.moveSwarm(id),
  'GET /notifications': network => network.notifications,
  'GET /rooms': network => network.rooms(),
  'POST /room': (network, { id, kind, value }) => network.changeRoom(id, kind, value),
  'POST /release': (network, { version }) => network.announceRelease(version),
  'POST /name': (network, { name, id, form }) => network.registerName(name, id, form),
};

export function createControlServer(network: LocalNetwork): http.Server {
  return http.createServer(async (request, response) => {
    try {
      // The space in each key also keeps out names that every object inherits, such as
      // "constructor".
      const command = COMMANDS[`${request.method} ${request.url}`];
      // A web site can make a browser post here, but not with this type.
      if (!command || (request.method === 'POST' && !isJson(request))) {
        const known = Object.keys(COMMANDS).join(', ');
        send(response, {
          status: 404,
          body: `Known are ${known}, with a body of application/json\n`,
        });
        return;
      }
      const body = (await readBody(request)).toString();
      // An empty body stands for no parameters, as with a GET. Without the {} at the end, a
      // command that returns nothing would send the word undefined, which is not JSON.
      const result = command(network, body === '' ? {} : JSON.parse(body)) ?? {};
      const text = `${JSON.stringify(result, null, 2)}\n`;
      send(response, { status: 200, type: 'application/json', body: text });
    } catch (error) {
      // Broken JSON, a refused value and an error thrown by the network itself all end here, with
      // their message as the answer.
      send(response, { status: 400, body: `${error}\n` });
    }
  });
}

/**
 * Parameters may follow, as in "application/json; charset=utf-8", but a longer name such as
 * application/jsonp does not pass. For this type a browser first asks with OPTIONS when the page
 * is from elsewhere, and that gets the 404.
 */
function isJson(request: http.IncomingMessage): boolean {
  return /^application\/json\b/.test(request.headers['content-type'] ?? '');
}

const isBoolean = (value: unknown): boolean => typeof value === 'boolean';
const isAnswer = (value: unknown): boolean => {
  // Spreading null or a number gives an empty object, so such a value fails for want of a status
  // instead of throwing here.
  const { status, text = '', body = '' } = { ...(value as Record<string, unknown>) };
  const isStatus = Number.isInteger(status) && Number(status) >= 200 && Number(status) <= 999;
  return isStatus && typeof text === 'string' && typeof body === 'string';
};

const FAULTS: Readonly<Record<keyof Faults, (value: unknown) => boolean>> = {
  answer: isAnswer,
  storageAnswer: isAnswer,
  // Longer ones would end at once.
  delay: value => Number.isInteger(value) && Number(value) >= 0 && Number(value) < 2 ** 31,
  drop: isBoolean,
  loseAnswers: isBoolean,
  nextNodeMissing: isBoolean,
  clockOffset: Number.isFinite,
  serverReply: () => true,
  refuseTokens: isBoolean,
};

function checkFaults(faults: Faults): void {
  for (const [name, value] of Object.entries(faults)) {
    // The check for an own member comes first: "constructor" would otherwise find an inherited
    // function, whose result would pass as a yes.
    if (!Object.hasOwn(FAULTS, name) || !FAULTS[name as keyof Faults](value)) {
      throw new Error(`No node can have the fault "${name}": ${JSON.stringify(value)}`);
    }
  }
}
