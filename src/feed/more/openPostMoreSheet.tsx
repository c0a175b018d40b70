/*
 * Builds the action menu of a post and carries out what the user picks. Which rows appear depends
 * on whether the signed-in user forwarded the post, wrote it or neither. Deleting keeps the sheet
 * open until it succeeds and then hands the result to `close`, whereas reporting and opening a
 * setting close the sheet first and without a result.
 */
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
import { type SettingSheet, settingSheets } from './settingSheets';

/** Opens the menu of a post. Resolves to `{ isDelete: true }` if the user has deleted the post. */
export function openPostMoreSheet(entry: PostEntry): Promise<{ isDelete: true } | undefined> {
  return showRoundedBottomSheet(<PostMoreSheet entry={entry} />);
}

/**
 * Authors can change or delete their posts, and users can delete a post that they have forwarded. All other
 * users can only report the post.
 */
const PostMoreSheet = observer(function PostMoreSheet({ entry }: { entry: PostEntry }) {
  const posts = usePostStore();
  const { reportError } = useServices();
  const close = useClose();
  const { post, forward } = entry;
  // An own forward takes precedence over authorship: users who forward their own post can only
  // delete the forward here and get no setting rows.
  const ownForward = forward && posts.people.get(forward.forwarderId).isSelf ? forward : undefined;
  const isAuthor = posts.people.get(post.authorId).isSelf;
  const deleteAndClose = async () => {
    // A forward has a `postId` of its own, so this deletes the forward and leaves the forwarded
    // post alone.
    const { postId } = ownForward ?? post;
    const isDeleted = await confirmAndDelete(posts, postId, new BlockingAction(reportError));
    // After a cancel or a refusal the menu stays open, so the user can try again or pick something
    // else.
    if (isDeleted) close({ isDelete: true });
  };
  const report = () => {
    close();
    // The report concerns the post itself, even if the user sees it through somebody else's
    // forward.
    void openNamedRoute('/community_post_report', { postId: post.postId });
  };
  const openSetting = (Sheet: SettingSheet) => {
    close();
    showRoundedBottomSheet(<Sheet postId={post.postId} />);
  };
  if (!ownForward && !isAuthor) {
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
      {!ownForward &&
        settingSheets.map(({ title, Sheet }) => (
          <ActionRow key={title} onClick={() => openSetting(Sheet)}>
            {t(title)}
          </ActionRow>
        ))}
      <ActionRow isDestructive onClick={deleteAndClose}>
        {t('deletePost')}
      </ActionRow>
    </ActionSheet>
  );
});

/** Resolves to false if the user cancels or the server refuses. */
async function confirmAndDelete(posts: PostStore, postId: number, action: BlockingAction): Promise<boolean> {
  const question = { title: t('deletePostQuestion'), content: t('deletePostWarning') };
  if (!(await showConfirmDialog(question))) return false;
  // A run that yields no value counts as a failed deletion, so neither the toast nor the closing
  // of the menu follows.
  const isDeleted = (await action.run(() => posts.delete(postId))) ?? false;
  if (isDeleted) showToast(t('deleted'));
  return isDeleted;
}
