/*
 * Connects a `Replies` controller to the shared notice page. Rows keep no state: they read the
 * liked and unread state from the controller and hand taps back to it. A tap on the row opens the
 * post, and the two buttons like or answer the reply.
 */
import { observer } from 'mobx-react-lite';
import { PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import type { SdReply } from '@/api/schema/gen/sns/v1/sns_pb';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { openPostPage } from '@/feed/store/postNavigation';
import { MentionRichText } from '@/ui_kit/richtext/RichText';
import { NoticePage } from './NoticePage';
import { NoticeButton, NoticeRow } from './NoticeRow';
import rowStyles from './NoticeRow.module.css';
import { PostThumbnail } from './PostThumbnail';
import { Replies, replyKey } from './Replies';
import styles from './RepliesPage.module.css';

export default observer(function RepliesPage() {
  const replies = usePageController((services) => new Replies(services));
  return (
    <NoticePage notices={replies.notices} title="repliesAndMentions" kind="reply" testId="message_reply">
      {(reply) => <ReplyRow key={replyKey(reply)} replies={replies} reply={reply} />}
    </NoticePage>
  );
});

const ReplyRow = observer(function ReplyRow({ replies, reply }: { replies: Replies; reply: SdReply }) {
  const { postId, commentId, postType, image, mentions, commentImage } = reply;
  // Text wins over a picture. A reply with just a picture shows the word for "image" in square
  // brackets.
  const content = reply.content || (commentImage && `[${t('image')}]`);
  // Read in the row's own observer, so a like redraws the rows it concerns and not the whole page.
  const isLiked = replies.isLiked(reply);
  const openPost = () => void openPostPage(postId, postType, commentId);
  // The spread supplies fields such as `userId` and `time`. `isUnread` has to come after it, so
  // that the answer of the notice list replaces the reply's own field.
  return (
    <NoticeRow
      {...reply}
      isUnread={replies.notices.isUnread(reply)}
      onClick={openPost}
      testId={`reply_${postId}_${commentId}`}
      end={<PostThumbnail image={image} isVideo={postType === PostType.VIDEO} text={content} />}
    >
      <p className={rowStyles.about}>
        <MentionRichText text={content} mentions={mentions} maxLines={10} />
      </p>
      <div className={styles.buttons}>
        <NoticeButton kind={isLiked ? 'done' : 'main'} onClick={() => void replies.like(reply)}>
          {t(isLiked ? 'liked' : 'like')}
        </NoticeButton>
        <NoticeButton onClick={() => void replies.openReply(reply)}>{t('reply')}</NoticeButton>
      </div>
    </NoticeRow>
  );
});
