/** A page's end of the messages to and from the main process. */
import type { Pushes, Requests, Sends, SyncRequests } from '../catalogue';
import { type MainFrame, packFrame, type SentError, unpackFrame } from '../frames';
import { ORIGIN, SECRET_GLOBAL, SECRET_HEADER } from '../origin';
import { guardWindow } from './guard';

interface Connection {
  readonly secret: string;
  readonly socket: WebSocket;
}

interface Waiting {
  readonly resolve: (result: never) => void;
  readonly reject: (error: Error) => void;
}

type Listener = (...args: never[]) => void;

const waiting = new Map<number, Waiting>();
const listeners = new Map<string, Listener>();
let lastId = 0;
let opened: Connection | undefined;

export function send<Name extends keyof Sends>(name: Name, ...args: Parameters<Sends[Name]>): void {
  transmit(0, name, args);
}

export function request<Name extends keyof Requests>(
  name: Name,
  ...args: Parameters<Requests[Name]>
): Promise<ReturnType<Requests[Name]>> {
  lastId += 1;
  const id = lastId;
  return new Promise((resolve, reject) => {
    if (connection().socket.readyState > WebSocket.OPEN) {
      reject(connectionEnded());
      return;
    }
    waiting.set(id, { resolve, reject });
    transmit(id, name, args);
  });
}

/** Holds up the whole page until the main process has answered. */
export function requestSync<Name extends keyof SyncRequests>(
  name: Name,
  ...args: Parameters<SyncRequests[Name]>
): ReturnType<SyncRequests[Name]> {
  const call = new XMLHttpRequest();
  call.open('POST', '/message', false);
  call.setRequestHeader(SECRET_HEADER, connection().secret);
  call.send(JSON.stringify([name, args]));
  const answer = JSON.parse(call.responseText);
  if (call.status !== 200) {
    throw new Error(answer);
  }
  return answer;
}

/** A later listener for the same message replaces the earlier one. */
export function onPush<Name extends keyof Pushes>(
  name: Name,
  listener: (...args: Parameters<Pushes[Name]>) => void,
): void {
  listeners.set(name, listener as Listener);
  connection();
}

/** Opened by the first message, and open as long as the page. */
function connection(): Connection {
  if (!opened) {
    opened = open();
    guardWindow();
    reportVisibility();
  }
  return opened;
}

function open(): Connection {
  const secret: unknown = Reflect.get(globalThis, SECRET_GLOBAL);
  Reflect.deleteProperty(globalThis, SECRET_GLOBAL);
  if (typeof secret !== 'string') {
    throw new Error('This page was not opened by the program, so it cannot speak with it');
  }
  const socket = new WebSocket(ORIGIN.replace('http', 'ws'), secret);
  socket.binaryType = 'arraybuffer';
  socket.addEventListener('message', event => receive(unpackFrame(new Uint8Array(event.data))));
  socket.addEventListener('close', () => {
    for (const { reject } of waiting.values()) {
      reject(connectionEnded());
    }
    waiting.clear();
  });
  return { secret, socket };
}

const connectionEnded = () => new Error('The connection to the main process ended');

function transmit(id: number, name: string, args: readonly unknown[]): void {
  const { socket } = connection();
  const frame = packFrame([id, name, args]);
  if (socket.readyState === WebSocket.CONNECTING) {
    socket.addEventListener('open', () => socket.send(frame), { once: true });
  } else {
    socket.send(frame);
  }
}

function receive(frame: MainFrame): void {
  if (frame[0] === 0) {
    const [, name, args] = frame as Extract<MainFrame, readonly [0, string, unknown]>;
    listeners.get(name)?.(...(args as never[]));
    return;
  }
  const [id, error, result] = frame as readonly [number, SentError | null, unknown];
  const call = waiting.get(id);
  waiting.delete(id);
  if (error) {
    call?.reject(Object.assign(new Error(error.message), error));
  } else {
    call?.resolve(result as never);
  }
}

/** The main process cannot see whether the user minimized a window. */
function reportVisibility(): void {
  document.addEventListener('visibilitychange', () =>
    send('visibilityChanged', document.visibilityState === 'visible'),
  );
}
