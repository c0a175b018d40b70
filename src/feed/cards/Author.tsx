import { observer } from 'mobx-react-lite';
import { usePeople } from '@/people/People';
import { ListAvatar } from '@/ui_kit/images/ListAvatar';
import { UserNameText } from '@/ui_kit/users/UserNameText';

interface AuthorProps {
  userId: number;
  /** Shows a badge if the author is verified. Set this either on the avatar or on the name. */
  showsVerified?: boolean;
}

/** Tapping the avatar opens the author's profile. */
export const AuthorAvatar = observer(function AuthorAvatar(props: AuthorProps & { size: number }) {
  const { userId, size, showsVerified = false } = props;
  const { avatar, isVerified } = usePeople().get(userId);
  return <ListAvatar avatar={avatar} userId={userId} size={size} isVerified={showsVerified && isVerified} />;
});

export const AuthorName = observer(function AuthorName(
  props: AuthorProps & { badgeHeight: number; maxWidth: number; className?: string },
) {
  const { userId, badgeHeight, maxWidth, showsVerified = false, className } = props;
  const { nickname, vipLevel, isVerified } = usePeople().get(userId);
  return (
    <UserNameText
      className={className}
      name={nickname}
      userId={userId}
      vipLevel={vipLevel}
      verified={showsVerified && isVerified}
      badgeHeight={badgeHeight}
      maxWidth={maxWidth}
    />
  );
});
