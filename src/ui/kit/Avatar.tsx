/** The picture that stands for a conversation. */
import { memo, useState } from 'react';
import { styled } from 'styled-components';
import { log } from '../../core/log';
import { useAvatarPath, useConversationUsername, useIsClosedGroup } from '../../state/hooks';
import { useEncryptedFileFetch } from '../../state/media-hooks';
import { useDisableDrag } from '../../state/view-hooks';
import { VerifyPadgeIcon } from '../icons/pictures/VerifyPadgeIcon';
import { AvatarPlaceHolder } from './AvatarPlaceHolder';
import { onPress } from './press';

/** In pixels. */
export enum AvatarSize {
  XS = 28,
  S = 36,
  M = 48,
  L = 60,
  XL = 80,
  XXL = 130,
  XXXL = 200,
  HUGE = 300,
}

interface Props {
  readonly size: AvatarSize;
  /** The conversation's id; may be empty. */
  readonly pubkey: string;
  /** A JPEG that is shown in place of any stored picture. */
  readonly base64Data?: string;
  /** In place of the stored picture's location. */
  readonly forcedAvatarPath?: string | null;
  readonly forcedName?: string;
  readonly onAvatarClick?: () => void;
  /** Of the button that a click handler makes of it. */
  readonly tabIndex?: 0 | -1;
  /** The conversation holds a name of the name service. */
  readonly isVynHolder?: boolean;
}

export const Avatar = memo(function Avatar(props: Props) {
  const { size, pubkey, base64Data, forcedAvatarPath, forcedName, onAvatarClick, isVynHolder } =
    props;
  const isClosedGroup = useIsClosedGroup(pubkey);
  const name = useConversationUsername(pubkey);
  const storedPath = useAvatarPath(pubkey);
  const location = forcedAvatarPath || storedPath || '';
  const { urlToLoad, loading } = useEncryptedFileFetch(location, '', true);
  const disableDrag = useDisableDrag();
  /** Another picture may be whole. */
  const [brokenSource, setBrokenSource] = useState<string>();

  const source = base64Data ? `data:image/jpeg;base64,${base64Data}` : urlToLoad;
  const label = i18n('contactAvatarAlt', [forcedName || name || 'avatar']);
  const isAwaited = loading && !source && !isClosedGroup;
  const picture =
    source && source !== brokenSource && !isClosedGroup ? (
      <Picture
        src={source}
        alt={onAvatarClick ? '' : label}
        onDragStart={disableDrag}
        onError={() => {
          log.warn(
            'Avatar: Image failed to load; failing over to placeholder',
            urlToLoad,
            location,
          );
          setBrokenSource(source);
        }}
      />
    ) : isClosedGroup && pubkey ? (
      <ClosedGroupAvatar closedGroupId={pubkey} size={size} />
    ) : (
      <Identicon size={size} pubkey={isAwaited ? '' : pubkey} />
    );
  const shared = {
    className: isVynHolder ? 'holder' : undefined,
    style: { height: size, width: size },
  };
  const badge = isVynHolder && (
    <Badge>
      <VerifyPadgeIcon size={size < AvatarSize.M ? 18 : undefined} />
    </Badge>
  );
  if (!onAvatarClick) {
    return (
      <Frame {...shared}>
        {picture}
        {badge}
      </Frame>
    );
  }
  return (
    <Frame
      {...shared}
      as="button"
      type="button"
      tabIndex={props.tabIndex}
      aria-label={label}
      {...onPress(onAvatarClick)}
    >
      {picture}
      {badge}
    </Frame>
  );
});

interface IdenticonProps {
  readonly size: AvatarSize;
  readonly pubkey: string;
  readonly isGroup?: boolean;
}

export function Identicon({ size, pubkey, isGroup }: IdenticonProps) {
  return <AvatarPlaceHolder pubkey={pubkey} diameter={size} isGroup={isGroup} />;
}

interface ClosedGroupAvatarProps {
  readonly closedGroupId: string;
  readonly size: AvatarSize;
}

export const ClosedGroupAvatar = ({ closedGroupId, size }: ClosedGroupAvatarProps) => (
  <Identicon size={size} pubkey={closedGroupId} isGroup />
);

/** Marks an admin: stands over the upper left of the element that holds it. */
export function CrownIcon() {
  return <Crown src="images/mivra/Crown.svg" alt="" />;
}

const Crown = styled.img`
  height: 18px;
  inset-inline-start: 15px;
  position: absolute;
  top: -12px;
  width: 18px;
`;

const Frame = styled.div`
  background: none;
  border: 0;
  border-radius: 12px;
  display: block;
  flex: none;
  padding: 0;
  position: relative;

  &:is(button) {
    cursor: pointer;
    transition: filter 0.25s;

    &:hover {
      filter: grayscale(0.7);
    }
  }

  &.holder {
    border-radius: 14px;

    /* The frame lies on the picture, which keeps its size. */
    &::after {
      border: 2px solid #00bd40;
      border-radius: 14px;
      content: '';
      inset: 0;
      pointer-events: none;
      position: absolute;
    }
  }
`;

const Picture = styled.img`
  border: 1px solid #00000059;
  border-radius: 12px;
  display: block;
  height: 100%;
  object-fit: cover;
  width: 100%;
`;

const Badge = styled.span`
  bottom: -7px;
  line-height: 0;
  position: absolute;
  inset-inline-end: -7px;
  z-index: 1;
`;
