import { observer } from 'mobx-react-lite';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { UserNameText } from '@/ui_kit/users/UserNameText';
import { usePostStore } from '../store/postStoreOf';

interface AuthorProps {
  userId: number;
  className?: string;
}

/** Opens the author's page. */
export const AuthorAvatar = observer(function AuthorAvatar(
  props: AuthorProps & { size: number; sealed?: boolean },
) {
  const { userId, size, sealed = false, className } = props;
  const author = usePostStore().author(userId);
  return (
    <UserAvatar
      className={className}
      avatar={author?.avatar ?? ''}
      userId={userId}
      size={size}
      seal={sealed && author?.isVerified ? size * 0.34 : undefined}
      clickable
    />
  );
});

/** Members may hide that they are. */
export const AuthorName = observer(function AuthorName(
  props: AuthorProps & { badgeHeight: number; maxWidth: number; seal?: boolean },
) {
  const { userId, badgeHeight, maxWidth, seal = true, className } = props;
  const author = usePostStore().author(userId);
  if (!author) return null;
  return (
    <UserNameText
      className={className}
      name={author.nickname}
      userId={userId}
      vipLevel={author.showVip ? author.vipLevel : 0}
      verified={seal && author.isVerified}
      badgeHeight={badgeHeight}
      maxWidth={maxWidth}
    />
  );
});
