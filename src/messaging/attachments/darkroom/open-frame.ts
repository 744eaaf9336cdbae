/** The darkroom itself: a frame that the browser gives a process of its own, since it is sandboxed. */
import { DURATION } from '../../../core/constants';
import { timeout } from '../../../core/promises';

export interface DarkroomFrame {
  readonly port: MessagePort;
  /** Ends its process, whatever that is doing. */
  remove(): void;
}

/** The machine may be busy with the start of the program. */
const PATIENCE_MS = 30 * DURATION.SECONDS;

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
  // Sandboxed, it has no origin that could be named.
  frame.contentWindow?.postMessage(undefined, '*', [port2]);
  return {
    port,
    remove() {
      port.close();
      frame.remove();
    },
  };
}
