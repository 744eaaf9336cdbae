/** The darkroom itself: a frame that the browser gives a process of its own, since it is sandboxed. */
import { DURATION } from '../../../core/constants';
import { deferred, timeout } from '../../../core/promises';

export interface DarkroomFrame {
  readonly port: MessagePort;
  /** Fails as soon as the frame's process is gone. */
  whileAlive<Result>(work: Promise<Result>): Promise<Result>;
  /** Ends its process, whatever that is doing. */
  remove(): void;
}

/** The machine may be busy with the start of the program. */
const PATIENCE_MS = 30 * DURATION.SECONDS;
const LOOK_MS = 100;

export async function openFrame(): Promise<DarkroomFrame> {
  const frame = document.createElement('iframe');
  frame.sandbox.add('allow-scripts');
  frame.hidden = true;
  frame.src = 'darkroom.html';
  const isLoaded = new Promise(resolve => {
    frame.onload = resolve;
  });
  document.body.append(frame);
  try {
    await timeout(isLoaded, PATIENCE_MS);
  } catch (error) {
    frame.remove();
    throw error;
  }
  const { port1: port, port2 } = new MessageChannel();
  function remove() {
    removeEventListener('message', removeIfItSpeaks);
    port.close();
    frame.remove();
  }
  // It answers through the port alone. One that was taken over could keep the window busy with what it says here.
  function removeIfItSpeaks({ source }: MessageEvent) {
    if (source === frame.contentWindow) {
      remove();
    }
  }
  addEventListener('message', removeIfItSpeaks);
  // Sandboxed, it has no origin that could be named.
  frame.contentWindow?.postMessage(undefined, '*', [port2]);
  return {
    port,
    async whileAlive(work) {
      const { promise: end, reject } = deferred<never>();
      // No event tells it, but the frame within the frame goes, too.
      const looking = setInterval(() => {
        if (!frame.contentWindow?.length) {
          reject(new Error("The darkroom's process ended"));
        }
      }, LOOK_MS);
      try {
        return await Promise.race([work, end]);
      } finally {
        clearInterval(looking);
      }
    },
    remove,
  };
}
