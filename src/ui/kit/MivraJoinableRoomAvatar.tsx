/** The picture of a room that we need not be in: in the list of default rooms, and on invitations. */
import { useEffect } from 'react';
import { styled } from 'styled-components';
import { loadDefaultRoomPicture } from '../../messaging/rooms/load-default-rooms';
import type { JoinableRoomRecord } from '../../state/default-rooms';
import type { MessageModelProps } from '../../state/message-props';
import { MivraIcon } from '../icons';
import { Avatar, AvatarSize } from './Avatar';

interface Props {
  /** Absent for one that the default server does not offer. */
  readonly room?: JoinableRoomRecord;
  /** Of the invitation. */
  readonly direction?: MessageModelProps['propsForMessage']['direction'];
}

export function MivraJoinableRoomAvatar({ room, direction }: Props) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: what comes back must not start the next request
  useEffect(() => {
    if (room) {
      loadDefaultRoomPicture(room);
    }
  }, [room?.completeUrl, room?.imageId]);
  return room?.base64Data ? (
    <Avatar size={AvatarSize.L} pubkey="" base64Data={room.base64Data} forcedName={room.name} />
  ) : (
    <Placeholder className={direction}>
      <MivraIcon iconType="peopleGrp" iconSize={40} />
    </Placeholder>
  );
}

const Placeholder = styled.span`
  align-items: center;
  background: var(--color-invite-card-icon-bg);
  border-radius: 12px;
  display: flex;
  flex: none;
  height: ${AvatarSize.L}px;
  justify-content: center;
  width: ${AvatarSize.L}px;

  &.outgoing {
    /* Lighter than the green of the bubble, in both themes. */
    background: #ffffff2e;
  }
`;
