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
  releaseTime: string;
  mayFollow: boolean;
}

/** Who wrote the post, how far away, when and where, and the button to follow him. */
export const PostHead = observer(function PostHead(props: PostHeadProps) {
  const { post, releaseTime, mayFollow } = props;
  const { store } = useServices();
  const { isSelf, isFollowing } = usePeople().get(post.authorId);
  const facts = [formatDistanceFromMe(store, post.lat, post.lng), releaseTime, regionName(post.address)];
  return (
    <header className={styles.head}>
      <div className={styles.author}>
        <AuthorName
          className={styles.name}
          userId={post.authorId}
          badgeHeight={13}
          maxWidth={228}
          seal={false}
        />
        <p className={styles.facts}>{facts.filter(Boolean).join(' · ')}</p>
      </div>
      {mayFollow && !isSelf && !isFollowing && <FollowButton userId={post.authorId} />}
    </header>
  );
});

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
