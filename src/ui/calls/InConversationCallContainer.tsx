/** The call, over the messages of its conversation. */
import { useState } from 'react';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { getCallIsInFullScreen, getHasOngoingCallWithPubkey } from '../../state/calls';
import { getSelectedConversationKey } from '../../state/conversations';
import { getOurNumber } from '../../state/user';
import { MivraIconButton } from '../icons';
import { AvatarSize } from '../kit/Avatar';
import { useSharedHeight } from '../kit/use-shared-height';
import { CallMember, useMemberName } from './CallMember';
import { CallPicture } from './CallPicture';
import { CallWindowControls } from './CallWindowControls';
import { type CallMedia, useVideoCallEventsListener } from './use-call-media';

export function InConversationCallContainer() {
  const peer = useSelector(getHasOngoingCallWithPubkey);
  const isOpen = useSelector(getSelectedConversationKey) === peer;
  const media = useVideoCallEventsListener('InConversationCallContainer', true);
  return peer && isOpen && <CallPanel key={peer} peer={peer} {...media} />;
}

export function CallPanel({
  peer,
  remoteStream,
  localStream,
  ...media
}: CallMedia & { readonly peer: string }) {
  const { remoteStreamVideoIsMuted: isPeerOff, localStreamVideoIsMuted: areWeOff } = media;
  const us = useSelector(getOurNumber);
  const peerName = useMemberName(peer);
  const isFullScreen = useSelector(getCallIsInFullScreen);
  const [isExpanded, setIsExpanded] = useState(false);
  const [isPortrait, setIsPortrait] = useState(false);
  const avatarSize = isExpanded ? AvatarSize.XXXL : AvatarSize.XXL;
  return (
    <Panel
      ref={useSharedHeight('--call-height')}
      aria-label={i18n('call')}
      className={isExpanded ? 'expanded' : undefined}
    >
      <Stage className={isPeerOff ? undefined : 'video'}>
        {isPeerOff ? (
          <CallMember id={peer} size={avatarSize} />
        ) : (
          <CallPicture
            className={isPortrait ? 'peer portrait' : 'peer'}
            stream={remoteStream}
            onPortrait={setIsPortrait}
          />
        )}
        {areWeOff ? (
          <CallMember id={us} size={avatarSize} isCard={!isPeerOff} />
        ) : (
          <CallPicture className="own" stream={localStream} />
        )}
        <Expand>
          <MivraIconButton
            iconType={isExpanded ? 'callCollapse' : 'callExpand'}
            iconSize={30}
            aria-label={i18n(isExpanded ? 'smaller' : 'larger')}
            onClick={() => setIsExpanded(!isExpanded)}
          />
        </Expand>
      </Stage>
      <CallWindowControls
        {...media}
        isFullScreen={isFullScreen}
        selectedName={peerName}
        isCallModalExpandView={isExpanded}
      />
    </Panel>
  );
}

const Panel = styled.section`
  background: var(--color-input-background);
  border-radius: 20px;
  box-shadow: 0 12px 32px #0000003d;
  display: flex;
  flex-direction: column;
  /* It leaves the message field free, whatever stands in it. */
  max-height: min(450px, 100% - anchor-size(--answer height, 72px) - 12px);
  padding: 12px;
  position: absolute;
  inset-inline-end: 20px;
  top: 0;
  width: min(583px, 100% - 40px);
  z-index: 30;

  &.expanded {
    /* What ends beside it would show as splinters. */
    box-shadow: 0 0 0 40px var(--color-inbox-background);
    clip-path: inset(0 -2.08% -12px);
    height: calc(100% - 12px);
    max-height: none;
    inset-inline-end: 2%;
    width: 96%;

    /* Nor does the keyboard lead to what it covers. */
    ~ * {
      visibility: hidden;
    }
  }
`;

const Stage = styled.div`
  align-items: center;
  display: flex;
  flex: 0 1 auto;
  gap: min(48px, 8%);
  justify-content: center;
  min-height: 0;
  padding: 38px 0 18px;
  position: relative;

  .expanded > & {
    container-type: size;
    flex: 1;
  }
  &.video {
    height: 326px;
    padding: 0;
  }

  /* There is no room for two large ones. */
  @container (width < 450px) or (height < 290px) {
    .expanded > & > div > :first-child {
      zoom: 0.65;
    }
  }
  /* Nor is there beside the lists of a small window. */
  @container (width < 600px) {
    :not(.expanded) > & > div {
      zoom: 0.65;
    }
  }

  .peer {
    width: 90%;

    &.portrait {
      width: min(491px, 100%);
    }
  }
  .expanded > & .peer.portrait {
    width: 36%;
  }

  .own {
    aspect-ratio: 4 / 3;
    box-shadow: 0 0 0 2px var(--color-input-background), 0 8px 20px #0000004d;
    height: auto;
    width: 35%;
  }
  &.video > .own {
    bottom: 24%;
    height: 29%;
    inset-inline-end: 9.5%;
    position: absolute;
    width: 29%;
  }
  .expanded > &.video > .own {
    bottom: 14px;
    height: 38%;
    max-height: 278px;
    min-width: 228px;
    inset-inline-end: calc(5% + 14px);
    width: 18%;
  }
  .card {
    bottom: 14px;
    inset-inline-end: calc(5% + 14px);
  }
`;

const Expand = styled.span`
  position: absolute;
  inset-inline-end: 0;
  top: 0;
  z-index: 1;

  > button {
    border-radius: 12px;
    height: 40px;
    width: 40px;
  }

  .video > & {
    inset-inline-end: calc(5% + 10px);
    top: 10px;

    > button {
      background: #131313b3;
      border-radius: 50%;
      color: #fff;
    }
  }
`;
