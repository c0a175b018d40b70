/*
 * Maps each navigation failure to a toast, a tip dialog or a restart question; if the restart
 * fails as well, another toast says so.
 */
import type { OpenFailure } from '@/app/navigation/Navigator';
import { t } from '@/app/texts/texts';
import { restartApp } from '@/device/restartApp';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { showToast } from '@/ui_kit/feedback/overlay';

/** Tells the user why a page doesn't open. If its code couldn't be loaded, offers to restart the app. */
export async function showOpenFailure(why: OpenFailure): Promise<void> {
  if (why === 'notFound') {
    showToast(t('featureUnavailable'));
    return;
  }
  if (why === 'locked') {
    void showTipDialog(t('teenModeUnavailable'), { title: t('teenMode'), buttonText: t('ok') });
    return;
  }
  // A failed replacement can't be declined: its dialog ignores taps on the barrier, and the answer
  // is true regardless.
  const shouldRestart = why === 'replaceFailed' ? await showRetryDialog() : await confirmRetry();
  if (!shouldRestart || (await restartApp())) return;
  showToast(t('serviceUnavailable'));
  // Asks again, so the retry dialog keeps returning until a restart succeeds; the other load
  // failure ends with the toast.
  if (why === 'replaceFailed') await showOpenFailure(why);
}

const confirmRetry = () => showConfirmDialog({ title: t('loadFailed'), confirmText: t('retry') });

async function showRetryDialog(): Promise<true> {
  const title = t('loadFailed');
  await showTipDialog(undefined, { title, buttonText: t('retry'), barrierDismissible: false });
  return true;
}
