import { fireEvent, screen, waitFor } from '@testing-library/react';
import { useLayoutEffect } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from '../../../tests/support/render';
import { log } from '../../core/log';
import { Avatar, AvatarSize } from './Avatar';
import { cachedHashes } from './AvatarPlaceHolder';
import { MemberListItem } from './MemberListItem';

function Faster() {
  useLayoutEffect(() => void cachedHashes.set('emil', 1));
  return null;
}

const ID = `c7${'0f1e2d3c'.repeat(8)}`;

test('the colours follow from the id, and a picture that fails gives way to them', async () => {
  const warn = vi.spyOn(log, 'warn').mockImplementation(() => {});
  render(<Avatar size={AvatarSize.M} pubkey="maren" forcedAvatarPath="blob:gone" />);
  fireEvent.error(screen.getByAltText('Avatar for contact maren'));
  expect(warn).toHaveBeenCalledOnce();
  await screen.findByTestId('avatar-placeholder');
  // The first 12 hex digits of the SHA-512 of "maren".
  expect(cachedHashes.get('maren')).toBe(92866142782218);
});

test('an avatar takes the colours that another one found while it was drawn', async () => {
  render(
    <>
      <Avatar size={AvatarSize.M} pubkey="emil" />
      <Faster />
    </>,
  );
  await screen.findByTestId('avatar-placeholder');
});

test('an avatar acts on the press, and keeps it from the row around it', () => {
  const row = vi.fn();
  const onAvatarClick = vi.fn();
  render(
    // biome-ignore lint/a11y: stands for a row that can be pressed
    <div onMouseDown={row}>
      <Avatar size={AvatarSize.M} pubkey="maren" onAvatarClick={onAvatarClick} />
    </div>,
  );
  const avatar = screen.getByRole('button', { name: 'Avatar for contact maren' });
  fireEvent.mouseDown(avatar);
  fireEvent.click(avatar, { detail: 1 });
  expect([onAvatarClick.mock.calls.length, row.mock.calls.length]).toEqual([1, 0]);
  fireEvent.click(avatar, { detail: 0 });
  expect(onAvatarClick).toHaveBeenCalledTimes(2);
});

test.each([
  [{ isSelected: true }, true, 'unselect'],
  [{ isSelected: false }, false, 'select'],
  [{ isSelected: false, removeMem: true }, true, 'select'],
  [{ isSelected: true, removeMem: true }, false, 'unselect'],
])('a member with %j is ticked: %s, and a click means %s', async (props, isTicked, action) => {
  const calls: string[] = [];
  render(
    <MemberListItem
      pubkey={ID}
      {...props}
      onSelect={id => calls.push('select', id)}
      onUnselect={id => calls.push('unselect', id)}
    />,
  );
  const row = screen.getByRole('checkbox', { name: '(...1e2d3c)' });
  expect(row.getAttribute('aria-checked')).toBe(String(isTicked));
  fireEvent.click(row);
  await waitFor(() => expect(calls).toEqual([action, ID]));
});
