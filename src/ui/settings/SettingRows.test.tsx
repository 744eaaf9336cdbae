import { screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, test, vi } from 'vitest';
import { render } from '../../../tests/support/render';
import { confirm } from '../../../tests/support/screen-store';
import { createTestStore } from '../../../tests/support/stage';
import { chatRows, privacyRows, type ToggleRow } from '../../messaging/actions/setting-rows';
import { Toggle } from './SettingRows';

test.each(['Voice and Video Calls', 'Enable Link Previews'])(
  '"%s" warns before it is switched on, and only then',
  async title => {
    const store = createTestStore();
    vi.stubGlobal('inboxStore', store);
    const row = [...chatRows, ...privacyRows].find(({ getTitle }) => getTitle() === title);
    const toggle = vi.fn();
    const draw = (isOn: boolean) => (
      <Toggle {...(row as ToggleRow)} {...{ toggle, state: { get: () => isOn, subscribe } }} />
    );
    const { rerender } = render(draw(false), store);
    await userEvent.click(screen.getByRole('button'));
    expect(toggle).not.toHaveBeenCalled();
    await confirm();
    expect(toggle).toHaveBeenCalledTimes(1);
    rerender(draw(true));
    await userEvent.click(screen.getByRole('button'));
    expect(toggle).toHaveBeenCalledTimes(2);
  },
);

const subscribe = () => () => {};
