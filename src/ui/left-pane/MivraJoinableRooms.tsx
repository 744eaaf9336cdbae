/** The rooms of the default server, one tile each. They are one stop of the Tab key; the arrow keys lead along them. */
import { type KeyboardEvent, useEffect, useState } from 'react';
import { useSelector } from 'react-redux';
import { styled } from 'styled-components';
import { joinDefaultRoom } from '../../messaging/actions/join-social-group';
import { loadDefaultRooms } from '../../messaging/rooms/load-default-rooms';
import { getDefaultRooms } from '../../state/default-rooms';
import { getIsOnline } from '../../state/network-status';
import { MivraJoinableRoomAvatar } from '../kit/MivraJoinableRoomAvatar';
import { findStep } from '../kit/reading-direction';
import { oneLine } from '../kit/Text';
import { tooltip } from '../kit/TooltipHost';
import { PillContainerHoverable } from './Pill';

/** `onRoomClicked` is called when the join of a chosen room begins. */
export function MivraJoinableRooms({ onRoomClicked }: { readonly onRoomClicked: () => void }) {
  const { rooms, inProgress } = useSelector(getDefaultRooms);
  const [stop, setStop] = useState(0);
  const isOnline = useSelector(getIsOnline);
  const isEmpty = !inProgress && rooms.length === 0;
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each look at the screen, and once the network is there
  useEffect(() => {
    // The program may have started without one.
    if (isEmpty) {
      loadDefaultRooms();
    }
  }, [isOnline]);
  if (isEmpty) {
    return null;
  }
  return (
    <>
      <h3>{i18n('orJoinOneOfThese')}</h3>
      <Grid role="toolbar" aria-label={i18n('orJoinOneOfThese')} onKeyDown={moveAlong}>
        {!inProgress &&
          rooms.map((room, index) => (
            <PillContainerHoverable
              key={room.id}
              {...tooltip(room.name)}
              tabIndex={index === stop ? 0 : -1}
              onFocus={() => setStop(index)}
              onClick={() => joinDefaultRoom(room, onRoomClicked)}
            >
              <span aria-hidden>
                <MivraJoinableRoomAvatar room={room} />
              </span>
              <MivraJoinableRoomName dir="auto">{room.name}</MivraJoinableRoomName>
            </PillContainerHoverable>
          ))}
      </Grid>
    </>
  );
}

const COLUMNS = 3;

function moveAlong(event: KeyboardEvent<HTMLElement>): void {
  const rows = { ArrowUp: -COLUMNS, ArrowDown: COLUMNS }[event.key];
  const tiles = [...event.currentTarget.children];
  const tile = tiles[tiles.indexOf(event.target as Element) + (rows ?? findStep(event.key))];
  if (tile instanceof HTMLElement && tile !== event.target) {
    event.preventDefault();
    tile.focus();
  }
}

const Grid = styled.div`
  display: grid;
  gap: 8px;
  grid-template-columns: repeat(${COLUMNS}, minmax(0, 1fr));
  margin-top: 12px;
  padding-bottom: 10px;
`;

const MivraJoinableRoomName = styled.span`
  font-size: 12px;
  margin-top: 10px;
  max-width: 100%;
  padding: 0 4px;
  ${oneLine}
`;
