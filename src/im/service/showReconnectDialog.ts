import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { hideLoading, showLoading } from '@/ui_kit/feedback/overlay';

/**
 * Tells the user that another device uses the account, and offers to take the account back. If that fails,
 * the dialog stays open, so that the user can try again.
 */
export async function showReconnectDialog(reconnect: () => Promise<boolean>): Promise<void> {
  const onConfirm = async () => {
    showLoading();
    try {
      if (await reconnect()) navigator.close(dialog);
    } finally {
      hideLoading();
    }
  };
  const closed = showConfirmDialog({
    title: t('loggedInElsewhere'),
    content: t('reconnectQuestion'),
    onConfirm,
  });
  const dialog = navigator.top;
  await closed;
}
