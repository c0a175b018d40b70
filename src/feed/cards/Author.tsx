import { observer } from 'mobx-react-lite';
import { usePeople } from '@/people/People';
import { ListAvatar } from '@/ui_kit/images/ListAvatar';
import { UserNameText } from '@/ui_kit/users/UserNameText';

interface AuthorProps {
  userId: number;
}

/** Opens the author's page. */
export const AuthorAvatar = observer(function AuthorAvatar(
  props: AuthorProps & { size: number; sealed?: boolean },
) {
  const { userId, size, sealed = false } = props;
  const { avatar, isVerified } = usePeople().get(userId);
  return <ListAvatar avatar={avatar} userId={userId} size={size} isVerified={sealed && isVerified} />;
});

export const AuthorName = observer(function AuthorName(
  props: AuthorProps & { badgeHeight: number; maxWidth: number; seal?: boolean; className?: string },
) {
  const { userId, badgeHeight, maxWidth, seal = true, className } = props;
  const { nickname, vipLevel, isVerified } = usePeople().get(userId);
  return (
    <UserNameText
      className={className}
      name={nickname}
      userId={userId}
      vipLevel={vipLevel}
      verified={seal && isVerified}
      badgeHeight={badgeHeight}
      maxWidth={maxWidth}
    />
  );
});
