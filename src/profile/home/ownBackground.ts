/*
 * Changes, removes and downloads cover pictures. A new picture is picked, cropped and uploaded,
 * and only then does `setBackground` put its name into the mutation queue; a removal goes straight
 * to that step after a confirmation. Both run inside `whileLoading`, which shows the loading
 * overlay and handles errors.
 */
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import type { LocalFile } from '@/device/files';
import { cropImageForUpload } from '@/media/cropImageForUpload';
import { pickPhoto } from '@/media/pickPhoto';
import { saveToAlbum } from '@/media/saveToAlbum';
import { uploadImage } from '@/media/upload/uploadImage';
import { peopleOf } from '@/people/People';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { hideLoading, showLoading } from '@/ui_kit/feedback/overlay';
import { showAndReportError } from '@/ui_kit/feedback/showAndReportError';
import { ensurePermission } from '@/ui_kit/permissions/ensurePermission';

/** Has the same aspect ratio as the cover on the user's page. */
const MAX_SIZE = { width: 750, height: 898 };

/**
 * Lets members pick and crop a cover picture. Resolves to undefined if the user cancels or isn't a member.
 */
export async function pickBackground(services: Services): Promise<LocalFile | undefined> {
  // The caller gets the same result as after a cancelled pick, so it needs no membership check of
  // its own.
  if (!services.currentUser.isVip) {
    void openNamedRoute('/me_vip_pop');
    return undefined;
  }
  const picture = await pickPhoto(services);
  return picture && cropImageForUpload({ picture, maxSize: MAX_SIZE });
}

export async function changeBackground(services: Services): Promise<void> {
  const picture = await pickBackground(services);
  if (!picture) return;
  await whileLoading(services, async () => {
    await setBackground(services, await uploadImage(picture.file, 'profile'));
  });
  // Also runs after a failed upload, because `whileLoading` doesn't rethrow. The cropped file is
  // thus removed in both cases.
  await services.device.files.remove(picture.path);
}

export async function removeBackground(services: Services): Promise<void> {
  if (!(await showConfirmDialog({ title: t('removeBackgroundQuestion') }))) return;
  await whileLoading(services, async () => {
    await setBackground(services, '');
  });
}

export async function downloadBackground(services: Services, picture: string): Promise<void> {
  if (!(await ensurePermission(services, 'album'))) return;
  await saveToAlbum(services, async () => {
    const file = await services.openMedia(picture);
    return new File([file], `background_${Date.now()}.jpg`, { type: file.type });
  });
}

/**
 * Takes the user id when it is called, which is after the upload. An upload that rejects at logout
 * never gets here, so the picture isn't stored for the next user.
 */
async function setBackground(services: Services, backgroundImage: string): Promise<void> {
  const { userId } = services.currentUser;
  // The queue gets the current picture along with the new one. If the server refuses a change from
  // `old.jpg`, the page shows `old.jpg` again.
  const from = peopleOf(services).get(userId).backgroundImage;
  await mutationQueueOf(services).mutate('background', userId, { from, to: backgroundImage });
}

/**
 * The promise resolves even if `work` fails, so callers can't tell from it whether the change
 * succeeded.
 */
async function whileLoading({ reportError }: Services, work: () => Promise<void>): Promise<void> {
  showLoading();
  try {
    await work();
  } catch (error) {
    showAndReportError(error, reportError, 'serviceUnavailable');
  } finally {
    hideLoading();
  }
}
