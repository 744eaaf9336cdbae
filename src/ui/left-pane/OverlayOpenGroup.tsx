/** Joins a social group: by its address, or one of those that everybody is offered. */
import { useState } from 'react';
import { styled } from 'styled-components';
import { joinSocialGroup } from '../../messaging/actions/join-social-group';
import { MivraIdEditable } from '../kit/MivraIdEditable';
import { Spinner } from '../kit/Spinner';
import { MivraJoinableRooms } from './MivraJoinableRooms';
import { Panel, PanelButton, PanelForm } from './Panel';
import { useOverlayEnd } from './use-overlay-end';

export function OverlayOpenGroup() {
  const close = useOverlayEnd();
  const [address, setAddress] = useState('');
  const [isBusy, setIsBusy] = useState(false);
  const [refused, setRefused] = useState<string>();

  async function join() {
    if (isBusy) {
      return;
    }
    setRefused(undefined);
    setIsBusy(true);
    const hasJoined = await joinSocialGroup(address);
    setIsBusy(false);
    if (hasJoined) {
      close();
    } else {
      setRefused(address);
    }
  }

  return (
    <Panel>
      <Content>
        <h3>{i18n('joinSocialGroup')}</h3>
        <h4>{i18n('openSocialURL')}</h4>
        <MivraIdEditable
          value={address}
          placeholder={i18n('enterAnSocialGroupURL')}
          aria-label={i18n('openSocialURL')}
          editable
          isGroup
          maxLength={300}
          isWrong={address === refused}
          onChange={setAddress}
          onPressEnter={join}
        />
        <Hint>
          <bdi>
            Social groups are similar to public groups. however, you need an invite link to join.
            Join a social group using the group's URL.
          </bdi>
        </Hint>
        {isBusy && (
          <Centre>
            <Spinner size="small" />
          </Centre>
        )}
        <MivraJoinableRooms onRoomClicked={close} />
      </Content>
      <PanelButton text={i18n('next')} disabled={!address} onClick={join} />
    </Panel>
  );
}

const Content = styled(PanelForm)`
  padding: 10px 12px 0;

  h3:not(:first-child) {
    margin-top: 24px;
  }
`;

const Hint = styled.p`
  color: var(--color-text-subtle);
  font-size: 13px;
  line-height: 1.5;
  margin: 12px 0 0;
`;

const Centre = styled.div`
  display: flex;
  justify-content: center;
  margin-top: 16px;
`;
