import { observer } from 'mobx-react-lite';
import { choicesOf } from '@/app/choices/Choices';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useClose } from '@/app/navigation/useLayer';
import { type Services, useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { usePostStore } from '@/feed/store/postStoreOf';
import { ActionRow, ActionSheet } from '@/ui_kit/dialogs/ActionSheet';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { ButtonWork } from '@/ui_kit/feedback/ButtonWork';
import { showToast } from '@/ui_kit/feedback/overlay';
import type { Comment } from './Comment';

/** What can be done about a comment besides answering it. True when it is gone. */
export async function openCommentMoreSheet(comment: Comment, postId: number): Promise<boolean> {
  const result = await showRoundedBottomSheet<{ isDeleted: true }>(
    <CommentMoreSheet comment={comment} postId={postId} />,
  );
  return result?.isDeleted === true;
}

interface CommentMoreSheetProps {
  comment: Comment;
  postId: number;
}

/** Its writer and the post's author may delete a comment, everybody but its writer may report it. */
const CommentMoreSheet = observer(function CommentMoreSheet(props: CommentMoreSheetProps) {
  const { comment, postId } = props;
  const posts = usePostStore();
  const services = useServices();
  const close = useClose();
  const isOwn = posts.people.of(comment.author?.userId ?? 0).isSelf;
  const isUnderOwnPost = posts.people.of(posts.post(postId)?.authorId ?? 0).isSelf;
  const remove = async () => {
    if (await deleteComment(services, comment.id)) close({ isDeleted: true });
  };
  const report = () => {
    close();
    void openNamedRoute('/community_comment_report', { commentId: comment.id });
  };
  return (
    <ActionSheet>
      {(isOwn || isUnderOwnPost) && <ActionRow onClick={remove}>{t('deleteComment')}</ActionRow>}
      {!isOwn && (
        <ActionRow warns onClick={report}>
          {t('reportComment')}
        </ActionRow>
      )}
    </ActionSheet>
  );
});

/** Asks first. False when the user thought better of it, or the server refused. */
async function deleteComment(services: Services, commentId: number): Promise<boolean> {
  if (!(await showConfirmDialog({ title: t('deleteCommentQuestion') }))) return false;
  const isDeleted = await new ButtonWork(services.reportError).run(() =>
    choicesOf(services).choose('commentDeletion', commentId, true, false),
  );
  if (isDeleted) showToast(t('deleted'));
  return isDeleted === true;
}
