import type { OpenFailure } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { restartApp } from '@/device/restartApp';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { showToast } from '@/ui_kit/feedback/overlay';

/** A page that isn't there can't be helped; one whose code didn't arrive may come with a new start. */
export async function showOpenFailure(why: OpenFailure): Promise<void> {
  if (why === 'notFound') {
    showToast(t('featureUnavailable'));
    return;
  }
  if (why === 'locked') {
    void showTipDialog(t('teenModeUnavailable'), { title: t('teenMode'), buttonText: t('ok') });
    return;
  }
  const isWanted = why === 'replaceFailed' ? await tellStuck() : await wantsToRetry();
  if (!isWanted || (await restartApp())) return;
  showToast(t('serviceUnavailable'));
  if (why === 'replaceFailed') await showOpenFailure(why);
}

const wantsToRetry = () => showConfirmDialog({ title: t('loadFailed'), confirmText: t('retry') });

async function tellStuck(): Promise<true> {
  const title = t('loadFailed');
  await showTipDialog(undefined, { title, buttonText: t('retry'), barrierDismissible: false });
  return true;
}
