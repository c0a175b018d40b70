import { t } from '@/app/texts/texts';
import { restartApp } from '@/device/restartApp';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { showToast } from '@/ui_kit/feedback/overlay';

/** A page that isn't there can't be helped; one whose code didn't arrive may come with a new start. */
export async function tellUnopened(why: 'unknown' | 'unloaded' | 'locked'): Promise<void> {
  if (why === 'unknown') {
    showToast(t('featureUnavailable'));
    return;
  }
  if (why === 'locked') {
    void showTipDialog(t('teenModeUnavailable'), { title: t('teenMode'), buttonText: t('ok') });
    return;
  }
  const isWanted = await showConfirmDialog({ title: t('loadFailed'), confirmText: t('retry') });
  if (isWanted && !(await restartApp())) showToast(t('serviceUnavailable'));
}
