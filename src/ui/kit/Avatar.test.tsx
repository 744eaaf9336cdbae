import { fireEvent, screen } from '@testing-library/react';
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

test('a member is a box to tick only where somebody hears of it', () => {
  const onToggle = vi.fn();
  const { rerender } = render(<MemberListItem pubkey={ID} isTicked onToggle={onToggle} />);
  const row = screen.getByRole('checkbox', { name: '(...1e2d3c)', checked: true });
  fireEvent.click(row);
  expect(onToggle).toHaveBeenCalledExactlyOnceWith(ID);
  rerender(<MemberListItem pubkey={ID} />);
  expect(screen.queryByRole('checkbox')).toBeNull();
});
