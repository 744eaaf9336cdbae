/** Starts a chat with somebody by their id or name, and shows ours, so that others can start one with us. */
import { useState } from 'react';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { PubKey } from '../../core/pubkey';
import { getOwnWalletAddress } from '../../data/item-store';
import { isVynName, startChat } from '../../messaging/actions/start-chat';
import { useConversationPropsById } from '../../state/hooks';
import { getOurNumber } from '../../state/user';
import { MivraIconButton } from '../icons';
import { SmileSymbolIcon } from '../icons/pictures/SmileSymbolIcon';
import { Avatar, AvatarSize } from '../kit/Avatar';
import { CopyIconButton } from '../kit/CopyIconButton';
import { Loader } from '../kit/Loader';
import { MivraButton, MivraButtonColor } from '../kit/MivraButton';
import { MivraIdEditable } from '../kit/MivraIdEditable';
import { QRView } from '../kit/QRView';
import { MivraSpinner } from '../kit/Spinner';
import { oneLine } from '../kit/Text';
import { Panel, PanelForm } from './Panel';
import { useOverlayEnd } from './use-overlay-end';

export function OverlayMessage() {
  const close = useOverlayEnd();
  const [text, setText] = useState('');
  const [isBusy, setIsBusy] = useState(false);
  const [refused, setRefused] = useState<string>();

  async function start() {
    setRefused(undefined);
    setIsBusy(isVynName(text));
    const hasStarted = await startChat(text);
    setIsBusy(false);
    if (hasStarted) {
      close();
    } else {
      setRefused(text);
    }
  }

  return (
    <Panel>
      <Content inert={isBusy}>
        <h3>
          {i18n('startConversation')} <SmileSymbolIcon />
        </h3>
        <MivraIdEditable
          value={text}
          placeholder={i18n('enterMivraIDOrVYNName')}
          editable={!isBusy}
          maxLength={PubKey.PUBKEY_LEN}
          isWrong={text === refused}
          onChange={setText}
        />
        <MivraButton text="Let’s Mivra" style={{ minWidth: 0, width: '100%' }} onClick={start} />
        <h3>Your ID</h3>
        <OwnDetails />
      </Content>
      {isBusy && (
        <Loader>
          <MivraSpinner loading />
        </Loader>
      )}
    </Panel>
  );
}

function OwnDetails() {
  const ourId = useSelector(getOurNumber);
  const us = useConversationPropsById(ourId);
  const [isQrShown, setIsQrShown] = useState(false);
  if (isQrShown) {
    return (
      <>
        <Person>
          <MivraIconButton
            iconType="KeyboardBackspaceArrow"
            iconSize="huge"
            aria-label={i18n('goBack')}
            onClick={() => setIsQrShown(false)}
          />
          Your QR
        </Person>
        <Centre>
          <QRView mivraID={ourId} />
          {i18n('scanQr')}
        </Centre>
      </>
    );
  }
  return (
    <>
      <Person>
        <Avatar size={AvatarSize.XL} pubkey={ourId} isVynHolder={us?.isVynHolder} />
        <b dir="auto">{us?.profileName}</b>
      </Person>
      <CopyLine label="your Mivra ID" text={ourId} />
      <CopyLine label={i18n('torviaAddress')} text={getOwnWalletAddress()} />
      <MivraButton
        text="Show QR"
        buttonColor={MivraButtonColor.Secondary}
        iconType="qr"
        iconSize={24}
        style={{ minWidth: 0, width: '100%' }}
        onClick={() => setIsQrShown(true)}
      />
    </>
  );
}

function CopyLine({ label, text }: { readonly label: string; readonly text: string }) {
  return (
    <div>
      <Label>{label}</Label>
      <Line>
        <code>{text}</code>
        {text && <CopyIconButton content={text} iconSize={22} onClick={() => {}} />}
      </Line>
    </div>
  );
}

const Content = styled(PanelForm)`
  gap: 16px;
  padding: 10px 12px 20px;

  h3 {
    align-items: center;
    display: flex;
    gap: 10px;
  }
  h3:not(:first-child) {
    margin-top: 12px;
  }
`;

const Person = styled.div`
  align-items: center;
  display: flex;
  font-size: var(--font-size-md);
  gap: 14px;

  b {
    font-weight: 600;
    ${oneLine}
  }
`;

const Centre = styled.div`
  align-items: center;
  color: var(--color-text-subtle);
  display: flex;
  flex-direction: column;
  font-size: 13px;
  gap: 10px;
`;

const Label = styled.div`
  color: var(--color-text-subtle);
  font-size: 13px;
  margin-bottom: 4px;
`;

const Line = styled.div`
  align-items: center;
  background: var(--color-input-background);
  border-radius: 12px;
  display: flex;
  gap: 10px;
  min-height: 46px;
  padding: 0 14px;

  code {
    flex: 1;
    font-family: var(--font-mono), monospace;
    font-size: 13px;
    ${oneLine}
  }
`;
