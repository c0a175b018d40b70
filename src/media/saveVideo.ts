import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { saveFile } from '@/device/saveFile';
import { hideLoading, showLoading, showToast } from '@/ui_kit/feedback/overlay';

/** Puts a video into the phone's library as it is, and says how that went. */
export async function saveVideo(
  { device, openMedia, reportError }: Pick<Services, 'device' | 'openMedia' | 'reportError'>,
  reference: string,
): Promise<void> {
  showLoading();
  try {
    const video = await openMedia(reference);
    const file = new File([video], `quon_${Date.now()}.mp4`, { type: video.type || 'video/mp4' });
    await device.gallery.add(file);
    await saveFile(file);
    showToast(t('saved'));
  } catch (error) {
    showToast(t('saveFailed'));
    reportError(error);
  } finally {
    hideLoading();
  }
}
