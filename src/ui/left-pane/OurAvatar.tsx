/** Shows who we are, and leads to our profile. */
import { useDispatch, useSelector } from 'react-redux';
import { useConversationVynHolder } from '../../state/hooks';
import { editProfileModal } from '../../state/modals';
import { getOurNumber } from '../../state/user';
import { Avatar, type AvatarSize } from '../kit/Avatar';

export function OurAvatar({ size }: { readonly size: AvatarSize }) {
  const dispatch = useDispatch();
  const ourId = useSelector(getOurNumber);
  return (
    <Avatar
      size={size}
      pubkey={ourId}
      isVynHolder={useConversationVynHolder(ourId)}
      onAvatarClick={() => dispatch(editProfileModal({}))}
    />
  );
}
