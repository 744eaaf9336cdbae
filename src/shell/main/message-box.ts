/** A question to the user in a small window of its own, which needs none of the program's pages. */
import { ORIGIN } from '../origin';
import { onCloseButton } from './app-window';
import { evaluate } from './browser-connection';
import type { MessageBoxOptions } from './shell';
import type { Target } from './targets';

const WIDTH = 480;

/** Answers the index of the chosen button. */
export async function showMessageBox(
  target: Target,
  { defaultButton = 0, cancelButton = defaultButton, ...options }: MessageBoxOptions,
): Promise<number> {
  const { session, closed } = target;
  const box = { ...options, defaultButton, cancelButton };
  const closeButton = new Promise<void>(resolve => onCloseButton(session, resolve));
  // A closed window answers nothing more.
  await Promise.race([draw(target, box), closed]);
  const answer = await Promise.race([
    evaluate(session, 'answer').catch(() => cancelButton),
    Promise.race([closeButton, closed]).then(() => cancelButton),
  ]);
  await target.close().catch(() => {});
  return Number(answer);
}

async function draw({ session, show }: Target, box: Parameters<typeof drawBox>[0]): Promise<void> {
  await show(`${ORIGIN}/message-box`);
  const { windowId } = await session.send('Browser.getWindowForTarget');
  const bounds = await evaluate(session, `(${drawBox})(${JSON.stringify(box)}, ${WIDTH})`);
  await session.send('Browser.setWindowBounds', {
    windowId,
    bounds: bounds as ReturnType<typeof drawBox>,
  });
  await session.send('Page.bringToFront');
}

/** Runs in the window, so it refers to nothing around it. Answers the bounds that the window needs. */
function drawBox(
  {
    kind,
    title,
    message,
    detail,
    buttons,
    defaultButton,
    cancelButton,
  }: MessageBoxOptions & { defaultButton: number; cancelButton: number },
  width: number,
): { left: number; top: number; width: number; height: number } {
  const add = (parent: Element, tag: string, text = '', className = '') => {
    const element = document.createElement(tag);
    element.textContent = text;
    element.className = className;
    parent.append(element);
    return element;
  };
  document.title = title ?? 'Mivra';
  // The title bar would show the browser's.
  Object.assign(add(document.head, 'link'), { rel: 'icon', href: 'images/icon_32.png' });
  add(
    document.head,
    'style',
    `body { box-sizing: border-box; width: ${width}px; margin: 0; padding: 24px; font: 14px/1.5 system-ui, sans-serif; }
    h1 { margin: 0; font-size: 16px; overflow-wrap: anywhere; }
    h1::before { content: ''; display: inline-block; width: 10px; height: 10px; margin-inline-end: 10px;
      border-radius: 50%; background: #3b82f6; }
    h1.warning::before { background: #f59e0b; }
    h1.error::before { background: #ef4444; }
    pre { margin: 12px 0 0; max-height: 240px; overflow: auto; font: inherit; font-size: 13px;
      white-space: pre-wrap; overflow-wrap: anywhere; }
    footer { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; margin-top: 24px; }
    button { min-width: 80px; padding: 6px 16px; font: inherit; }`,
  );
  const { body } = document;
  // As the message runs.
  body.dir = 'auto';
  body.setAttribute('role', 'alertdialog');
  body.setAttribute('aria-labelledby', 'message');
  add(body, 'h1', message, kind).id = 'message';
  if (detail) {
    add(body, 'pre', detail).tabIndex = 0;
  }
  const footer = add(body, 'footer');
  const answer = new Promise(resolve => {
    for (const [index, label] of buttons.entries()) {
      const button = add(footer, 'button', label);
      button.addEventListener('click', () => resolve(index));
      if (index === defaultButton) {
        button.focus();
      }
    }
    addEventListener('keydown', event => {
      if (event.key === 'Escape') {
        resolve(cancelButton);
      }
      // The browser would search, print or leave. Its keys that mark and copy the text are welcome.
      const isCopying = /^[ac]$/i.test(event.key);
      if (/^F\d+$/.test(event.key) || ((event.ctrlKey || event.metaKey) && !isCopying)) {
        event.preventDefault();
      }
    });
    addEventListener('contextmenu', event => event.preventDefault());
  });
  Object.assign(globalThis, { answer });
  // Whoever asked may have more to say, and the browser would end with its last window.
  addEventListener('beforeunload', event => event.preventDefault());
  const height = Math.min(body.offsetHeight + outerHeight - innerHeight, screen.availHeight);
  return {
    left: Math.round((screen.availWidth - width) / 2),
    top: Math.round((screen.availHeight - height) / 3),
    width,
    height,
  };
}
