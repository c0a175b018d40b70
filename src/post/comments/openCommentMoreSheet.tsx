/*
 * Opens a bottom sheet with the actions that the user may take on one comment. Which rows appear
 * depends on who wrote the comment and who wrote the post. Deletion goes through
 * `PostComments.remove`, while reporting leaves the sheet for another route.
 */
import { observer } from 'mobx-react-lite';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useClose } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { usePeople } from '@/people/People';
import { ActionRow, ActionSheet } from '@/ui_kit/dialogs/ActionSheet';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import type { Comment } from './Comment';
import type { PostComments } from './PostComments';

export const openCommentMoreSheet = (comment: Comment, comments: PostComments) =>
  showRoundedBottomSheet(<CommentMoreSheet comment={comment} comments={comments} />);

interface CommentMoreSheetProps {
  comment: Comment;
  comments: PostComments;
}

/**
 * The comment's author and the post's author can delete a comment. Everybody except its author can report it.
 */
const CommentMoreSheet = observer(function CommentMoreSheet({ comment, comments }: CommentMoreSheetProps) {
  const { reportError } = useServices();
  const close = useClose();
  const isOwn = usePeople().get(comment.author?.userId ?? 0).isSelf;
  // Each step can end the action: if the user cancels, or `remove` resolves to false because the
  // server refuses, the sheet stays open and no toast appears.
  const remove = async () => {
    if (!(await showConfirmDialog({ title: t('deleteCommentQuestion') }))) return;
    if (!(await new BlockingAction(reportError).run(() => comments.remove(comment)))) return;
    showToast(t('deleted'));
    close();
  };
  const report = () => {
    // The sheet closes first, so the report route doesn't open while the sheet is still waiting
    // for a choice.
    close();
    void openNamedRoute('/community_comment_report', { commentId: comment.id });
  };
  // On somebody else's comment, the post's author gets both rows. On their own comment users get
  // only deletion, and on other comments only the report.
  return (
    <ActionSheet>
      {(isOwn || comments.isOnOwnPost) && <ActionRow onClick={remove}>{t('deleteComment')}</ActionRow>}
      {!isOwn && (
        <ActionRow isDestructive onClick={report}>
          {t('reportComment')}
        </ActionRow>
      )}
    </ActionSheet>
  );
});
