/*
 * Draws a single comment or reply and connects it to the state of the whole post. Taps on the row
 * go to the reply panel, while likes and the menu go through `PostComments`. The same object tells
 * a row whether it is highlighted or is the scroll target; a target row scrolls itself into view
 * and then clears the target. The parts are separate observers, so each one reads the observable
 * state it needs.
 */
import { observer } from 'mobx-react-lite';
import { type RefObject, useEffect, useRef } from 'react';
import { isUnderReview } from '@/app/addresses';
import { t } from '@/app/texts/texts';
import { LikeButton } from '@/feed/cards/LikeButton';
import { usePeople } from '@/people/People';
import { regionName } from '@/regions/regionName';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { CommentRichText } from '@/ui_kit/richtext/CommentRichText';
import { formatCount } from '@/ui_kit/text/formatCount';
import { UserNameText } from '@/ui_kit/users/UserNameText';
import type { CommentPanelController } from '../writing/CommentPanelController';
import type { Comment } from './Comment';
import styles from './CommentRow.module.css';
import { openCommentMoreSheet } from './openCommentMoreSheet';
import type { PostComments } from './PostComments';

export interface CommentsProps {
  comments: PostComments;
  /** Opens when the user taps a comment to reply to it. */
  panel: CommentPanelController;
}

interface CommentRowProps extends CommentsProps {
  comment: Comment;
  /**
   * Replies get a smaller avatar without a verified badge, a narrower name and no tag for the post
   * author's like.
   */
  isReply?: boolean;
}

/** A comment or reply. Tapping it opens the panel to reply. */
export const CommentRow = observer(function CommentRow(props: CommentRowProps) {
  const { comment, comments, panel, isReply = false } = props;
  const { id, author, recipient } = comment;
  const people = usePeople();
  const row = useRef<HTMLElement>(null);
  useScrollToTarget(row, comments, id);
  const onTap = () => {
    // While the panel is open, tapping a comment closes the panel, as tapping an empty part of the page does.
    if (panel.isOpen) panel.hide();
    else void panel.open(comment);
  };
  // The `Pressable` for replying is a sibling of the content, not its parent. Taps on the avatar,
  // the like button or the menu therefore don't bubble into it and open the panel. A recipient who
  // is hidden from the user is left out of the text, although the reply itself stays.
  return (
    <article
      ref={row}
      className={styles.row}
      data-reply={isReply}
      data-highlighted={comments.highlightedId === id}
      data-testid={`comment_${id}`}
    >
      <Pressable
        className={styles.reply}
        press="row"
        label={`${t('reply')} ${author?.nickname}`}
        onClick={onTap}
      />
      <div className={styles.content}>
        <UserAvatar
          avatar={author?.avatar ?? ''}
          userId={author?.userId}
          size={isReply ? 20 : 32}
          verifiedBadgeHeight={!isReply && author?.verified ? 11 : undefined}
          clickable
        />
        <div className={styles.column}>
          <CommentHead {...props} />
          {comment.content && (
            <p className={styles.text}>
              <CommentRichText
                text={comment.content}
                mentions={comment.mentions}
                recipient={recipient && !people.isHidden(recipient.userId) ? recipient : undefined}
              />
            </p>
          )}
          {comment.image && <CommentPicture comment={comment} />}
          <CommentActions comment={comment} comments={comments} />
          {!isReply && <LikedByAuthorTag comment={comment} comments={comments} />}
        </div>
      </div>
    </article>
  );
});

type CommentPartProps = Pick<CommentRowProps, 'comment' | 'comments'>;

const CommentActions = observer(function CommentActions({ comment, comments }: CommentPartProps) {
  // A count of 0 is falsy, so the button then shows its label instead of a number.
  const { like, likeCount } = comment;
  return (
    <footer className={styles.actions}>
      <LikeButton
        className={styles.action}
        isSmall
        isLiked={like}
        count={likeCount}
        iconSize={14}
        onClick={() => comments.like(comment)}
      >
        {likeCount ? formatCount(likeCount) : t('likeButton')}
      </LikeButton>
      {/* Not a button: the whole row opens the reply panel. */}
      <span className={styles.action}>
        <Icon name="assets/images/icon_comment_18.svg" width={14} />
        {t('reply')}
      </span>
    </footer>
  );
});

const LikedByAuthorTag = observer(function LikedByAuthorTag({ comment, comments }: CommentPartProps) {
  // On the user's own post, the tag appears as soon as they like the comment.
  const isLikedByAuthor = comments.isOnOwnPost ? comment.like : comment.likedByAuthor;
  // `likedByAuthor` can be undefined, in which case React renders nothing, as it does for false.
  return isLikedByAuthor && <span className={styles.tag}>{t('likedByAuthor')}</span>;
});

/** The author, time and region of a comment, and a menu. */
const CommentHead = observer(function CommentHead({ comment, comments, isReply }: CommentRowProps) {
  const people = usePeople();
  const { author, releaseTime, ipRegion } = comment;
  // The defaults cover a comment without an author, which gets the id 0 and an empty name.
  const { userId = 0, nickname = '', vipLevel = 0, showVip } = author ?? {};
  const isPostAuthor = userId === comments.postAuthorId;
  // Users don't see a region on their own comments. The separator belongs to this string, so it
  // disappears together with the region.
  const region = ipRegion && !people.get(userId).isSelf && ` · IP: ${regionName(ipRegion)}`;
  return (
    <header className={styles.head}>
      <UserNameText
        className={styles.name}
        name={nickname}
        userId={userId}
        vipLevel={showVip ? vipLevel : 0}
        badgeHeight={14}
        maxWidth={isReply ? 210 : 228}
      />
      {isPostAuthor && <span className={`${styles.tag} ${styles.author}`}>{t('author')}</span>}
      <span className={styles.facts}>
        {releaseTime}
        {region}
      </span>
      <Pressable
        className={styles.more}
        isSmall
        label={t('more')}
        onClick={() => openCommentMoreSheet(comment, comments)}
      >
        <Icon name="assets/images/icon_more_18.svg" width={16} />
      </Pressable>
    </header>
  );
});

/** Only the sender sees a picture that is still under review. */
const CommentPicture = observer(function CommentPicture({ comment }: { comment: Comment }) {
  const { isSelf } = usePeople().get(comment.author?.userId ?? 0);
  // The replacement is a bundled asset, so other users' devices don't request the picture's own
  // address here.
  const isHidden = !isSelf && isUnderReview(comment.image);
  return (
    <AppImage
      className={styles.picture}
      source={isHidden ? 'asset' : 'network'}
      path={isHidden ? 'assets/source/image_broken.svg' : comment.image}
      width={140}
      radius={10}
    />
  );
});

function useScrollToTarget(row: RefObject<HTMLElement | null>, comments: PostComments, commentId: number) {
  // The comparison happens during rendering, so that the effect depends on a boolean. When the
  // target changes, the effect runs again only in rows for which the answer changes.
  const isScrollTarget = comments.scrollTargetId === commentId;
  useEffect(() => {
    if (!isScrollTarget) return;
    scrollIntoView(row.current!);
    // Without this, the row would scroll the page again whenever the virtual list unmounts and
    // remounts it. The `!` above holds because effects run after the row is in the document.
    comments.clearScrollTarget();
  }, [row, comments, isScrollTarget]);
}

/**
 * Moves a row to a third of the view's height, unless the row is already visible. The browser's own
 * `scrollIntoView` would also move the page while the page slides in.
 */
function scrollIntoView(row: HTMLElement): void {
  // Rows must be inside an element with `data-scroller`; otherwise the next line throws.
  const scroller = row.closest('[data-scroller]')!;
  const viewport = scroller.getBoundingClientRect();
  const { top, bottom } = row.getBoundingClientRect();
  // Both edges must be inside the view, so a partly visible row still moves, and so does a row
  // taller than the view.
  if (top >= viewport.top && bottom <= viewport.bottom) return;
  // With a view that starts at 100 and is 600 high, a row at 900 scrolls by 900 - 100 - 200 = 600.
  // It ends at 300, which is 200 below the top of the view. A negative result scrolls up.
  scroller.scrollBy({ top: top - viewport.top - viewport.height / 3, behavior: 'smooth' });
}
