import { t } from '@/app/texts/texts';
import { restartApp } from '@/device/restartApp';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showToast } from '@/ui_kit/feedback/overlay';

/** A page that isn't there can't be helped; one whose code didn't arrive may come with a new start. */
export async function tellUnopened(why: 'unknown' | 'unloaded'): Promise<void> {
  if (why === 'unknown') {
    showToast(t('featureUnavailable'));
    return;
  }
  const isWanted = await showConfirmDialog({ title: t('loadFailed'), confirmText: t('retry') });
  if (isWanted && !(await restartApp())) showToast(t('serviceUnavailable'));
}
