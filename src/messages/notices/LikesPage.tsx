/*
 * Lists the likes the user received. The page controller supplies the notices and tells which are
 * unread, `NoticePage` calls the render function for a like, and a click on the row opens the
 * liked post.
 */
import { observer } from 'mobx-react-lite';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import type { SdLike } from '@/api/schema/gen/sns/v1/sns_pb';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { openPostPage } from '@/feed/store/postNavigation';
import { likeKey, likes } from './likes';
import { NoticePage } from './NoticePage';
import { NoticeRow } from './NoticeRow';
import styles from './NoticeRow.module.css';
import { PostThumbnail } from './PostThumbnail';

export default observer(function LikesPage() {
  const notices = usePageController(likes);
  return (
    <NoticePage notices={notices} title="likesReceived" kind="like" testId="message_belike">
      {(like) => <LikeRow key={likeKey(like)} like={like} isUnread={notices.isUnread(like)} />}
    </NoticePage>
  );
});

interface LikeRowProps {
  like: SdLike;
  isUnread: boolean;
}

const LikeRow = observer(function LikeRow({ like, isUnread }: LikeRowProps) {
  // A `commentId` means that a comment was liked rather than the post. It selects the text and is
  // passed on when the post opens.
  const { postId, commentId, postType, content, image } = like;
  // The explicit props follow the spread, so the page's `isUnread` wins over a field of that name
  // in `like`.
  return (
    <NoticeRow
      {...like}
      isUnread={isUnread}
      onClick={() => void openPostPage(postId, postType, commentId)}
      testId="like"
      end={<PostThumbnail image={image} isVideo={postType === PostType.VIDEO} text={content} />}
    >
      <p className={styles.about}>{t(commentId ? 'likedYourComment' : 'likedYourPost')}</p>
    </NoticeRow>
  );
});
