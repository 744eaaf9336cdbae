/**
 * Commands to the browser and events from it, over the pipe that only its parent process holds. It steers windows;
 * messages between windows and main process take the faster road of `page-server.ts`.
 */
import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';
import { sleepFor } from '../../core/promises';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** Speaks with one target: the browser itself or a window. */
export interface BrowserSession {
  send<Method extends keyof Commands>(
    method: Method,
    ...params: Commands[Method]['paramsType']
  ): Promise<Commands[Method]['returnType']>;
  on<Event extends keyof Events>(event: Event, listener: (...params: Events[Event]) => void): void;
}

export interface WindowSession extends BrowserSession {
  /** The window is closed: whoever still asks it something gets no answer, nor does who asks later. */
  end(): void;
}

export interface BrowserConnection extends BrowserSession {
  attach(targetId: string): Promise<WindowSession>;
}

interface Incoming {
  readonly id?: number;
  readonly sessionId?: string;
  readonly method?: string;
  readonly params?: unknown;
  readonly result?: unknown;
  readonly error?: { readonly message: string };
}

interface Waiting {
  readonly method: string;
  readonly sessionId: string | undefined;
  readonly resolve: (result: never) => void;
  readonly reject: (error: Error) => void;
}

type Listener = (params: never) => void;

/** The browser is there, but does not do what it was told. */
class RefusedCommand extends Error {}

export function connectToBrowser(toBrowser: Writable, fromBrowser: Readable): BrowserConnection {
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, Listener[]>();
  let lastId = 0;
  let isOpen = true;

  function createSession(sessionId?: string): WindowSession {
    let hasEnded = false;
    return {
      send(method, ...[params]) {
        return new Promise((resolve, reject) => {
          if (hasEnded) {
            return;
          }
          if (!isOpen) {
            reject(new Error(`${method}: the browser is gone`));
            return;
          }
          lastId += 1;
          waiting.set(lastId, { method, sessionId, resolve, reject });
          toBrowser.write(`${JSON.stringify({ id: lastId, method, params, sessionId })}\0`);
        });
      },
      on(event, listener) {
        const key = `${sessionId} ${event}`;
        listeners.set(key, [...(listeners.get(key) ?? []), listener as unknown as Listener]);
      },
      end() {
        hasEnded = true;
        for (const [id, command] of waiting) {
          if (command.sessionId === sessionId) {
            waiting.delete(id);
          }
        }
        for (const key of listeners.keys()) {
          if (key.startsWith(`${sessionId} `)) {
            listeners.delete(key);
          }
        }
      },
    };
  }

  function receive({ id, sessionId, method, params, result, error }: Incoming): void {
    if (id === undefined) {
      for (const listener of listeners.get(`${sessionId} ${method}`) ?? []) {
        listener(params as never);
      }
      return;
    }
    const command = waiting.get(id);
    waiting.delete(id);
    if (error) {
      command?.reject(new RefusedCommand(`${command.method}: ${error.message}`));
    } else {
      command?.resolve(result as never);
    }
  }

  readMessages(fromBrowser, receive);
  fromBrowser.on('close', () => {
    isOpen = false;
    for (const { method, reject } of waiting.values()) {
      reject(new Error(`${method}: the browser is gone`));
    }
    waiting.clear();
  });
  // Writing to a browser that just ended fails; "close" above tells of its end.
  toBrowser.on('error', () => {});

  return {
    ...createSession(),
    async attach(targetId) {
      const { sessionId } = await this.send('Target.attachToTarget', { targetId, flatten: true });
      return createSession(sessionId);
    },
  };
}

/** Every message ends with a zero byte. */
function readMessages(fromBrowser: Readable, receive: (message: Incoming) => void): void {
  let unfinished = '';
  fromBrowser.setEncoding('utf8').on('data', (text: string) => {
    const messages = text.split('\0');
    messages[0] = unfinished + messages[0];
    unfinished = messages.pop() ?? '';
    for (const message of messages) {
      receive(JSON.parse(message));
    }
  });
}

/** Settles when the document at this address is read, but its scripts and pictures may be yet to come. */
export async function whenRead(session: BrowserSession, url: string): Promise<void> {
  // A busy browser may never tell of a new document. So we ask for it.
  while (!(await isRead(session, url))) {
    await sleepFor(10);
  }
}

async function isRead(session: BrowserSession, url: string): Promise<boolean> {
  const question = `location.href === ${JSON.stringify(url)} && document.readyState !== 'loading'`;
  try {
    return (await evaluate(session, question)) === true;
  } catch (error) {
    // Between two documents there is none that could answer.
    if (error instanceof RefusedCommand) {
      return false;
    }
    throw error;
  }
}

/** Runs an expression in a page as if the user had just clicked there, and answers its value. */
export async function evaluate(session: BrowserSession, expression: string): Promise<unknown> {
  const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
    expression,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  });
  if (exceptionDetails) {
    throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  }
  return result.value;
}
