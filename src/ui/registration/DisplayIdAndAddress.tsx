/** Shows a new account's id and wallet address, as soon as there are any. */
import { type ReactNode, useEffect, useState } from 'react';
import { styled } from 'styled-components';
import { PubKey } from '../../core/pubkey';
import type { NewAccount } from '../../messaging/account/registration';
import { NewHeading } from '../kit/Text';
import { BusyCover } from './BusyCover';
import { Paragraph, Stack, WideButton } from './layout';
import { scramble } from './scramble';

const ADDRESS_LENGTH = 97;

interface Props {
  readonly account: NewAccount | undefined;
  readonly onNext: () => void;
}

export function DisplayIdAndAddress({ account, onNext }: Props) {
  return (
    <Stack>
      <NewHeading as="h2">{i18n('welcome')}!</NewHeading>
      <Label>{i18n('mIvraID')}</Label>
      <Code length={PubKey.PUBKEY_LEN}>{account && <NewId id={account.id} />}</Code>
      <Hint>{i18n('yourMivraName')}</Hint>
      <Label>{i18n('torviaAddress')}</Label>
      <Code length={ADDRESS_LENGTH}>{account?.address}</Code>
      <Hint>{i18n('torviaAddressConnection')}</Hint>
      <WideButton text={i18n('next')} disabled={!account} onClick={onNext} />
      {!account && <BusyCover />}
    </Stack>
  );
}

function NewId({ id }: { readonly id: string }) {
  const [shown, setShown] = useState(id);
  useEffect(() => {
    if (matchMedia('(prefers-reduced-motion: reduce)').matches) {
      setShown(id);
      return;
    }
    return scramble(id, id, setShown);
  }, [id]);
  return shown;
}

const Label = styled.div`
  color: var(--color-text-subtle);
  font-size: 13px;
  margin-bottom: -8px;
`;

/** As high before its text is there, and while it settles, as with it. */
const Code = ({ length, children }: { readonly length: number; readonly children: ReactNode }) => (
  <CodeBox data-room={'0'.repeat(length)}>
    <span>{children}</span>
  </CodeBox>
);

const CodeBox = styled.div`
  background: var(--color-input-background);
  border-radius: 14px;
  display: grid;
  font: 14px / 1.6 var(--font-mono), monospace;
  grid-template-columns: minmax(0, 1fr);
  overflow-wrap: anywhere;
  padding: 12px 16px;
  user-select: text;

  &::before {
    content: attr(data-room);
    visibility: hidden;
  }
  &::before,
  > span {
    grid-area: 1 / 1;
  }
`;

const Hint = styled(Paragraph)`
  color: var(--color-text-subtle);
  font-size: 13px;
  margin: -6px 0 6px;
`;
