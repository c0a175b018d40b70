/*
 * Draws the top line of a post: the author's name, a line of facts and, where it makes sense, a
 * follow button. The name and the follow state come from the shared people store, so following the
 * author in one card also updates the others.
 */
import { observer } from 'mobx-react-lite';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { formatDistanceFromMe } from '@/map/distances';
import { usePeople } from '@/people/People';
import { regionName } from '@/regions/regionName';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import type { Post } from '../store/Post';
import { AuthorName } from './Author';
import styles from './PostCard.module.css';

interface PostHeadProps {
  post: Post;
  /**
   * Text that is ready to show. For a forwarded post, `PostCard` passes the time of the forward.
   */
  releaseTime: string;
  /** Hides the follow button, because the author's profile already has one. */
  isOnAuthorProfile: boolean;
}

export const PostHead = observer(function PostHead(props: PostHeadProps) {
  const { post, releaseTime, isOnAuthorProfile } = props;
  const { location } = useServices();
  const { isSelf, isFollowing } = usePeople().get(post.authorId);
  const canFollow = !isSelf && !isFollowing && !isOnAuthorProfile;
  // Facts that are empty are dropped before joining, so no stray separator appears: without a
  // distance, the line is just "3 min ago · Paris".
  const facts = [formatDistanceFromMe(location, post.lat, post.lng), releaseTime, regionName(post.address)];
  return (
    <header className={styles.head}>
      <div className={styles.author}>
        <AuthorName className={styles.name} userId={post.authorId} badgeHeight={13} maxWidth={228} />
        <p className={styles.facts}>{facts.filter(Boolean).join(' · ')}</p>
      </div>
      {canFollow && <FollowButton userId={post.authorId} />}
    </header>
  );
});

/**
 * Keeps no state of its own. It disappears when `isFollowing` becomes true and `PostHead` renders
 * again.
 */
export function FollowButton({ userId }: { userId: number }) {
  const people = usePeople();
  return (
    <AppButton
      kind="secondary"
      width={48}
      height={23}
      radius={12}
      labelSize={10.5}
      labelColor="var(--primary)"
      borderColor="var(--primary)"
      onClick={() => people.follow(userId)}
    >
      {t('follow')}
    </AppButton>
  );
}
