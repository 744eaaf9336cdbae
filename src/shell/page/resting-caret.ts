/** A blinking caret draws the whole window a dozen times a second. As elsewhere on desktops, it rests while nobody types. */

const BLINKING_MS = 10_000;

export function restCaret(): void {
  let field: HTMLElement | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const rest = () => {
    field = document.activeElement as HTMLElement;
    field.style.setProperty('caret-animation', 'manual');
  };
  const blink = () => {
    field?.style.removeProperty('caret-animation');
    field = undefined;
    clearTimeout(timer);
    timer = setTimeout(rest, BLINKING_MS);
  };
  for (const event of ['focusin', 'keydown', 'pointerdown']) {
    addEventListener(event, blink, true);
  }
}
