/*
 * Lays the post's details and action buttons over the video. Values are read from the observable
 * post during rendering, so a changed like or count shows up without any local state. Liking,
 * expanding the text and opening the comments go through the page's controller, while sharing,
 * following and opening a profile call their own stores or helpers.
 */
import { observer } from 'mobx-react-lite';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { relativeTimeText } from '@/app/timeLabels';
import { AuthorAvatar, AuthorName } from '@/feed/cards/Author';
import { labelWithCount } from '@/feed/cards/labelWithCount';
import { PlaceLink } from '@/feed/cards/PlaceLink';
import type { Post } from '@/feed/store/Post';
import { sharePost } from '@/feed/store/postNavigation';
import { formatDistanceFromMe } from '@/map/distances';
import { usePeople } from '@/people/People';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { ExpandableText } from '@/ui_kit/richtext/ExpandableText';
import { formatCount } from '@/ui_kit/text/formatCount';
import { openUserPage } from '@/ui_kit/users/openUserPage';
import type { VideoPostController } from './VideoPostController';
import styles from './VideoPostFacts.module.css';

interface FactsProps {
  page: VideoPostController;
  post: Post;
  /**
   * Supplied by the page, because deleting the post from the menu must also close the page.
   */
  onMore: () => void;
}

/** The author, text, place and buttons of a video post, over the lower part of the video. */
export const VideoPostFacts = observer(function VideoPostFacts({ page, post, onMore }: FactsProps) {
  // Reading these fields inside the observer subscribes this component to them.
  const { postId, content, place, like, likeCount, commentCount, forwardCount } = post;
  return (
    <div className={styles.facts}>
      <div className={styles.texts}>
        <Author post={post} />
        {content && (
          <div className={styles.text}>
            <ExpandableText
              text={content}
              mentions={post.mentions ?? 'any'}
              topics
              onToggle={page.setTextExpanded}
            />
          </div>
        )}
        {place && <PlaceLink place={place} className={styles.place} textsClassName={styles.placeTexts} />}
      </div>
      <div className={styles.actions}>
        <Action
          icon={`like_${like}`}
          name={t('likeButton')}
          count={likeCount}
          isPressed={like}
          onClick={() => page.detail.togglePostLike()}
        />
        <Action icon="comment" name={t('comment')} count={commentCount} onClick={page.openComments} />
        <Action icon="share" name={t('forward')} count={forwardCount} onClick={() => sharePost(postId)} />
        <Pressable className={styles.action} label={t('more')} onClick={onMore}>
          <AppImage source="asset" path="assets/images/icon_white_more_36.svg" width={36} />
        </Pressable>
      </div>
    </div>
  );
});

/**
 * A separate observer, so a change in the follow state or location rerenders only this part.
 */
const Author = observer(function Author({ post: { authorId, lat, lng, releasedAt } }: { post: Post }) {
  const { location } = useServices();
  const people = usePeople();
  // The follow button is shown only for other people whom the user doesn't follow yet, so it
  // disappears after a successful follow.
  const { isSelf, isFollowing } = people.get(authorId);
  // Either text may be empty. Empty ones are filtered out before joining, so no separator is left
  // dangling: with no distance, only the time is shown.
  const facts = [formatDistanceFromMe(location, lat, lng), relativeTimeText(releasedAt)];
  return (
    <div className={styles.author}>
      <AuthorAvatar userId={authorId} size={35} showsVerified />
      <Pressable
        press="none"
        className={styles.nameAndFacts}
        onClick={() => void openUserPage({ userId: authorId })}
      >
        <AuthorName className={styles.name} userId={authorId} badgeHeight={14} maxWidth={150} />
        <span className={styles.authorFacts}>{facts.filter(Boolean).join(' · ')}</span>
      </Pressable>
      {!isSelf && !isFollowing && (
        <Pressable label={t('follow')} onClick={() => people.follow(authorId)}>
          <AppImage source="asset" path="assets/images/icon_add_circle_21.svg" width={21} />
        </Pressable>
      )}
    </div>
  );
});

interface ActionProps {
  /**
   * The middle part of an asset's file name. `like_true` becomes
   * `assets/images/icon_white_like_true_36.svg`, so each value needs a matching picture, including
   * both states of the like button.
   */
  icon: string;
  name: string;
  /**
   * At 0 the button shows its name instead of a number.
   */
  count: number;
  /**
   * Set only for toggles. If it's undefined, React omits `aria-pressed`, and assistive technology
   * treats the button as an ordinary one.
   */
  isPressed?: boolean;
  onClick: () => void;
}

/**
 * Not an observer: it gets plain values, and the parent that read them from the post rerenders it.
 */
const Action = ({ icon, name, count, isPressed, onClick }: ActionProps) => (
  <Pressable
    className={styles.action}
    label={labelWithCount(name, count)}
    aria-pressed={isPressed}
    onClick={onClick}
  >
    <AppImage source="asset" path={`assets/images/icon_white_${icon}_36.svg`} width={36} />
    {count ? formatCount(count) : name}
  </Pressable>
);
