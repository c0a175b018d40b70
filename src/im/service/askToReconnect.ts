import { navigator } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { hideLoading, showLoading } from '@/ui_kit/feedback/overlay';

/**
 * The account is in use on another phone. Taking it back is the user's choice; a try that fails can be
 * repeated.
 */
export async function askToReconnect(reconnect: () => Promise<boolean>): Promise<void> {
  const onConfirm = async () => {
    showLoading();
    try {
      if (await reconnect()) navigator.close(dialog);
    } finally {
      hideLoading();
    }
  };
  const answered = showConfirmDialog({
    title: t('loggedInElsewhere'),
    content: t('reconnectQuestion'),
    onConfirm,
  });
  const dialog = navigator.top;
  await answered;
}
