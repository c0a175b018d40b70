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

/** What can be done about a post besides reading it. Answers `isDelete` when it is gone, from all lists as well. */
export function openPostMoreSheet(entry: PostEntry): Promise<{ isDelete: true } | undefined> {
  return showRoundedBottomSheet(<PostMoreSheet entry={entry} />);
}

/** The author sets up or deletes his post, whoever forwarded it deletes his forward, all others may report it. */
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

/** Asks first. False when the user thought better of it, or the server refused. */
async function deletePost(posts: PostStore, postId: number, action: BlockingAction): Promise<boolean> {
  if (!(await showConfirmDialog({ title: t('deletePostQuestion'), content: t('deletePostWarning') })))
    return false;
  const isDeleted = await action.run(() => posts.delete(postId));
  if (isDeleted) showToast(t('deleted'));
  return isDeleted === true;
}
