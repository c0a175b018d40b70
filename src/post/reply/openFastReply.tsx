/*
 * Checks whether the user may comment, then opens a page layer for writing one reply and waits for
 * it to close. The page component creates a `FastReply` controller, which holds the text and sends
 * it. After a successful send the controller calls back, the page closes with `true`, and that
 * value travels through the navigator to the caller.
 */
import { observer } from 'mobx-react-lite';
import { navigator } from '@/app/navigation/Navigator';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { useConfirmDiscard } from '@/ui_kit/dialogs/confirmDiscard';
import { showBanNotice } from '@/ui_kit/dialogs/showBanNotice';
import { AppTextArea } from '@/ui_kit/inputs/AppTextArea';
import { Page } from '@/ui_kit/layout/Page';
import { MAX_COMMENT_LENGTH } from '../writing/CommentDraft';
import { FastReply } from './FastReply';
import styles from './openFastReply.module.css';

/** Opens a page for replying to a comment, or to the post itself. Resolves to true if the reply was sent. */
export async function openFastReply(
  { bans }: Pick<Services, 'bans'>,
  postId: number,
  commentId = 0,
): Promise<boolean> {
  // Remembered before the request, because comparing it afterwards is what reveals that another
  // layer has opened or closed meanwhile.
  const topBefore = navigator.top;
  const ban = await bans.getCommentBan();
  // During the request, the user may have tapped again or opened another page.
  if (navigator.top !== topBefore) return false;
  if (ban.isBan) {
    await showBanNotice(ban);
    return false;
  }
  const view = () => <FastReplyPage postId={postId} commentId={commentId} />;
  // Leaving the page without sending doesn't produce `true`, so the comparison turns that outcome
  // into `false`.
  return (await navigator.openLayer({ kind: 'page', view })) === true;
}

const FastReplyPage = observer(function FastReplyPage(props: { postId: number; commentId: number }) {
  const { postId, commentId } = props;
  const close = useClose<boolean>();
  // The controller reports success through this callback, the only place here that closes the page
  // with `true`.
  const reply = usePageController(
    (services) => new FastReply(services, postId, commentId, () => close(true)),
  );
  // Compares the raw text, whereas the button's look depends on `isEmpty`. `discard` clears the
  // draft once the user confirms.
  useConfirmDiscard(reply.text !== '', reply.discard);
  return (
    <Page
      title={t('replyToComment')}
      testId="fast_reply"
      end={
        <span className={styles.done} data-empty={reply.isEmpty}>
          <AppButton width={52} height={26} radius={13} labelSize={12} onClick={reply.send}>
            {t('done')}
          </AppButton>
        </span>
      }
    >
      <AppTextArea
        className={styles.field}
        value={reply.text}
        onChange={reply.write}
        hint={t('writeComment')}
        maxLength={MAX_COMMENT_LENGTH}
        minLines={6}
        maxLines={12}
        autoFocus
      />
    </Page>
  );
});
