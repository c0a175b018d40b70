import { observer } from 'mobx-react-lite';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useClose } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { ActionRow, ActionSheet } from '@/ui_kit/dialogs/ActionSheet';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showRoundedBottomSheet } from '@/ui_kit/dialogs/showRoundedBottomSheet';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';
import { showToast } from '@/ui_kit/feedback/overlay';
import type { PostEntry, PostStore } from '../store/PostStore';
import { usePostStore } from '../store/postStoreOf';
import { settingSheets } from './settingSheets';

/**
 * Resolves to `{ isDelete: true }` if the user has deleted the post or forward, which removes it from all
 * lists.
 */
export function openPostMoreSheet(entry: PostEntry): Promise<{ isDelete: true } | undefined> {
  return showRoundedBottomSheet(<PostMoreSheet entry={entry} />);
}

/**
 * Authors can change or delete their post, users can delete their own forward, and everybody else can report
 * the post.
 */
const PostMoreSheet = observer(function PostMoreSheet({ entry }: { entry: PostEntry }) {
  const posts = usePostStore();
  const { reportError } = useServices();
  const close = useClose();
  const { post, forward } = entry;
  const isOwnForward = forward && posts.people.get(forward.forwarderId).isSelf;
  const isAuthor = posts.people.get(post.authorId).isSelf;
  const remove = async () => {
    const { postId } = isOwnForward ? entry : post;
    if (await deletePost(posts, postId, new BlockingAction(reportError))) close({ isDelete: true });
  };

  const report = () => {
    close();
    void openNamedRoute('/community_post_report', { postId: post.postId });
  };

  if (!isOwnForward && !isAuthor) {
    return (
      <ActionSheet>
        <ActionRow isDestructive onClick={report}>
          {t('reportPost')}
        </ActionRow>
      </ActionSheet>
    );
  }
  return (
    <ActionSheet>
      {!isOwnForward &&
        settingSheets.map(({ title, Sheet }) => (
          <ActionRow
            key={title}
            onClick={() => {
              close();
              showRoundedBottomSheet(<Sheet postId={post.postId} />);
            }}
          >
            {t(title)}
          </ActionRow>
        ))}
      <ActionRow isDestructive onClick={remove}>
        {t('deletePost')}
      </ActionRow>
    </ActionSheet>
  );
});

/** Resolves to false if the user cancels or the server refuses. */
async function deletePost(posts: PostStore, postId: number, action: BlockingAction): Promise<boolean> {
  if (!(await showConfirmDialog({ title: t('deletePostQuestion'), content: t('deletePostWarning') })))
    return false;
  const isDeleted = await action.run(() => posts.delete(postId));
  if (isDeleted) showToast(t('deleted'));
  return isDeleted === true;
}
