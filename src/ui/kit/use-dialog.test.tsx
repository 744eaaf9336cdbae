import { fireEvent, render } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useDialog } from './use-dialog';

function Picker() {
  return (
    <div {...useDialog()}>
      <div
        ref={place => {
          const picker = document.createElement('em-emoji-picker');
          picker.attachShadow({ mode: 'open' }).innerHTML =
            '<input><button tabindex="-1"></button><button></button>';
          place?.replaceChildren(picker);
        }}
      />
    </div>
  );
}

test('the Tab key goes round in a dialog, also where its content is in a shadow tree', () => {
  const { container } = render(<Picker />);
  const { shadowRoot } = container.querySelector('em-emoji-picker') as HTMLElement;
  const field = shadowRoot?.querySelector('input');
  const button = shadowRoot?.querySelector<HTMLElement>('button:not([tabindex])');
  button?.focus();
  fireEvent.keyDown(window, { key: 'Tab' });
  expect(shadowRoot?.activeElement).toBe(field);
  fireEvent.keyDown(window, { key: 'Tab', shiftKey: true });
  expect(shadowRoot?.activeElement).toBe(button);
});
