import { observer } from 'mobx-react-lite';
import { ListAvatar } from '@/ui_kit/images/ListAvatar';
import { UserNameText } from '@/ui_kit/users/UserNameText';
import { useSelf } from '@/ui_kit/users/useSelf';
import { usePostStore } from '../store/postStoreOf';

interface AuthorProps {
  userId: number;
}

/** Opens the author's page. */
export const AuthorAvatar = observer(function AuthorAvatar(
  props: AuthorProps & { size: number; sealed?: boolean },
) {
  const { userId, size, sealed = false } = props;
  const author = usePostStore().author(userId);
  const avatar = useSelf(userId)?.avatar || author?.avatar || '';
  return <ListAvatar avatar={avatar} userId={userId} size={size} isVerified={sealed && author?.isVerified} />;
});

/** Members may hide that they are. */
export const AuthorName = observer(function AuthorName(
  props: AuthorProps & { badgeHeight: number; maxWidth: number; seal?: boolean; className?: string },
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
