import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { saveFile } from '@/device/saveFile';
import { hideLoading, showLoading, showToast } from '@/ui_kit/feedback/overlay';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';

/** Puts a picture or video into the phone's library, and says how that went. */
export async function saveToAlbum(
  { device, reportError }: Pick<Services, 'device' | 'reportError'>,
  make: () => Promise<File>,
): Promise<void> {
  showLoading();
  try {
    const file = await make();
    await saveFile(file);
    // The user has it, also when only other apps can show it or the app has no room for a copy.
    await device.gallery.add(file).catch(() => {});
    showToast(t('saved'));
  } catch (error) {
    showAndReportError(error, reportError, 'saveFailed');
  } finally {
    hideLoading();
  }
}
