import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { saveFile } from '@/device/saveFile';
import { hideLoading, showLoading, showToast } from '@/ui_kit/feedback/overlay';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';

/** Saves a picture or video on the phone and in the app's gallery. Shows a toast with the result. */
export async function saveToAlbum(
  { device, reportError }: Pick<Services, 'device' | 'reportError'>,
  createFile: () => Promise<File>,
): Promise<void> {
  showLoading();
  try {
    const file = await createFile();
    await saveFile(file);
    // Ignore errors: the file is already saved on the phone, even if the gallery can't show its format or has
    // no space for a copy.
    await device.gallery.add(file).catch(() => {});
    showToast(t('saved'));
  } catch (error) {
    showAndReportError(error, reportError, 'saveFailed');
  } finally {
    hideLoading();
  }
}
