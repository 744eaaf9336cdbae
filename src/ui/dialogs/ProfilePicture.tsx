/** A picture that can be changed: ours in the profile, or that of a room. */
import { styled } from 'styled-components';
import { useAvatarPath, useConversationVynHolder } from '../../state/hooks';
import { MivraIconButton } from '../icons';
import { Avatar, AvatarSize } from '../kit/Avatar';
import { tooltip } from '../kit/TooltipHost';

interface Props {
  readonly conversationId: string;
  /** The object URL of one that was chosen just now. */
  readonly newPicture: string | undefined;
  readonly onPick: () => void;
  /** Some can only be replaced. */
  readonly onRemove?: () => void;
}

export function ProfilePicture({ conversationId, newPicture, onPick, onRemove }: Props) {
  const isThere = Boolean(useAvatarPath(conversationId) || newPicture);
  const isVynHolder = useConversationVynHolder(conversationId);
  return (
    <Frame>
      <Avatar
        size={AvatarSize.XL}
        pubkey={conversationId}
        forcedAvatarPath={newPicture}
        isVynHolder={isVynHolder}
      />
      <Pick $isBesideBadge={isVynHolder} {...tooltip('Edit')}>
        <MivraIconButton iconType="camera" iconSize={20} aria-label="Edit" onClick={onPick} />
      </Pick>
      {isThere && onRemove && (
        <Remove {...tooltip(i18n('delete'))}>
          <MivraIconButton
            iconType="delete"
            iconSize={20}
            aria-label={i18n('delete')}
            onClick={onRemove}
          />
        </Remove>
      )}
    </Frame>
  );
}

const Frame = styled.div`
  position: relative;
`;

const Pick = styled.span<{ $isBesideBadge?: boolean }>`
  bottom: ${({ $isBesideBadge }) => ($isBesideBadge ? '22px' : '-10px')};
  inset-inline-start: calc(100% - 20px);
  position: absolute;
  z-index: 1;

  button {
    background: var(--color-VynCameraIconBg);
    border: 3px solid var(--color-modal-bg);
    border-radius: 14px;
    height: 40px;
    justify-content: center;
    width: 40px;
  }
`;

const Remove = styled(Pick)`
  inset-inline-start: auto;
  inset-inline-end: calc(100% - 20px);
`;
