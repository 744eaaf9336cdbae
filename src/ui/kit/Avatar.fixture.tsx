import { type Fixtures, row } from '../../../tests/fixtures/fixtures';
import { Avatar, AvatarSize, ClosedGroupAvatar, CrownIcon } from './Avatar';
import { MemberListItem } from './MemberListItem';

const sizes = Object.values(AvatarSize).filter(size => typeof size === 'number') as AvatarSize[];
const ids = ['maren', 'emil', 'oskar', 'priya', 'jonas', 'lake house'];

export default {
  sizes: () => (
    <div style={row}>
      {sizes.map(size => (
        <Avatar key={size} size={size} pubkey="jonas" isVynHolder={size < AvatarSize.XXL} />
      ))}
    </div>
  ),
  'people, groups, pictures and nobody': () => (
    <div style={row}>
      {ids.map(id => (
        <Avatar key={id} size={AvatarSize.L} pubkey={id} onAvatarClick={() => {}} />
      ))}
      {ids.map(id => (
        <ClosedGroupAvatar key={id} size={AvatarSize.L} closedGroupId={id} />
      ))}
      <Avatar
        size={AvatarSize.L}
        pubkey="x"
        forcedAvatarPath="images/mivra/loginpage.png"
        isVynHolder
      />
      <Avatar size={AvatarSize.L} pubkey="" />
      <span style={{ position: 'relative' }}>
        <Avatar size={AvatarSize.M} pubkey="emil" />
        <CrownIcon />
      </span>
    </div>
  ),
  members: () => (
    <div style={{ padding: 10, width: 340 }}>
      <MemberListItem pubkey="maren" isSelected />
      <MemberListItem pubkey="emil" isSelected={false} />
      <MemberListItem pubkey="somebody with a name that is too long" isSelected={false} isAdmin />
      <MemberListItem pubkey="oskar" isSelected={false} isZombie />
      <MemberListItem pubkey={`c7${'0f1e2d3c'.repeat(8)}`} isSelected={false} onlyList disableBg />
      <MemberListItem pubkey="priya" isSelected={false} removeMem />
    </div>
  ),
} satisfies Fixtures;
