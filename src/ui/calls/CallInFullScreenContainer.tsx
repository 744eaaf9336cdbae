/** The call over the whole window, for as long as the other side shows a picture. */
import { useEffect, useState } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import {
  getCallIsInFullScreen,
  getHasOngoingCallWithPubkey,
  setFullScreenCall,
} from '../../state/calls';
import { getSelectedConversationKey } from '../../state/conversations';
import { getOurNumber } from '../../state/user';
import { AvatarSize } from '../kit/Avatar';
import { avatarPlaceholderColors, cachedHashes } from '../kit/AvatarPlaceHolder';
import { Layer } from '../kit/MivraWrapperModal';
import { useDialog } from '../kit/use-dialog';
import { CallMember, useMemberName } from './CallMember';
import { CallPicture } from './CallPicture';
import { CallWindowControls } from './CallWindowControls';
import { type CallMedia, useVideoCallEventsListener } from './use-call-media';

export function CallInFullScreenContainer() {
  const peer = useSelector(getHasOngoingCallWithPubkey);
  const isOpen = useSelector(getSelectedConversationKey) === peer;
  const isFullScreen = useSelector(getCallIsInFullScreen);
  const media = useVideoCallEventsListener('CallInFullScreenContainer', true);
  return peer && isOpen && isFullScreen && <FullScreenCall peer={peer} {...media} />;
}

export function FullScreenCall({
  peer,
  remoteStream,
  localStream,
  ...media
}: CallMedia & { readonly peer: string }) {
  const dispatch = useDispatch();
  const toggleFullScreenOFF = () => dispatch(setFullScreenCall(false));
  const dialog = useDialog(toggleFullScreenOFF);
  const isPeerOff = media.remoteStreamVideoIsMuted;
  useEffect(() => {
    if (isPeerOff) {
      dispatch(setFullScreenCall(false));
    }
  }, [isPeerOff, dispatch]);

  const us = useSelector(getOurNumber);
  const peerName = useMemberName(peer);
  const [isPortrait, setIsPortrait] = useState(false);
  const ourColor = getBgColor(us);
  const ground = `linear-gradient(#fffc, #fffc), linear-gradient(${getBgColor(peer, ourColor)}, ${ourColor})`;
  return (
    <Layer>
      <View {...dialog} aria-label={i18n('call')} style={{ background: ground }}>
        <CallPicture
          className={isPortrait ? 'peer portrait' : 'peer'}
          stream={remoteStream}
          onPortrait={setIsPortrait}
        />
        {media.localStreamVideoIsMuted ? (
          <CallMember id={us} size={AvatarSize.XXXL} isCard />
        ) : (
          <CallPicture className="own" stream={localStream} />
        )}
        <Controls>
          <CallWindowControls {...media} isFullScreen selectedName={peerName} />
        </Controls>
      </View>
    </Layer>
  );
}

/** That of the placeholder, or its neighbour where the other side has the same. */
function getBgColor(id: string, colorToAvoid?: string): string | undefined {
  const colors = avatarPlaceholderColors.map(({ bgColor }) => bgColor);
  const place = (cachedHashes.get(id) ?? 0) % colors.length;
  return colors[place] === colorToAvoid ? colors[(place + 1) % colors.length] : colors[place];
}

const View = styled.div`
  height: 100%;
  outline: 0;
  overflow: hidden;
  position: relative;
  width: 100%;

  > .peer {
    border-radius: 0;
    margin: auto;

    &.portrait {
      width: min(700px, 100%);
    }
  }
  > .own,
  > .card {
    bottom: 30px;
    position: absolute;
    inset-inline-end: 10px;
  }
  > .own {
    box-shadow: 0 8px 24px #00000059;
    height: 135px;
    width: 18%;
  }

  /* Where there is no room beside the controls. */
  @container (width < 1030px) {
    > .card {
      bottom: 120px;
    }
  }
  @container (width < 900px) {
    > .own {
      bottom: 120px;
    }
  }
`;

const Controls = styled.div`
  bottom: 20px;
  left: 50%;
  position: absolute;
  translate: -50%;
  width: min(540px, 100% - 20px);

  > * {
    background: var(--color-modal-bg);
    border-radius: 20px;
    box-shadow: 0 12px 32px #00000059;
    padding-block: 10px;
    padding-inline: 20px 12px;
  }
`;
