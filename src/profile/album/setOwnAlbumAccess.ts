/*
 * Changes one person's access to the user's private album through the mutation queue, and reports
 * success with a toast only if the queue confirms the change.
 */
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { t } from '@/app/texts/texts';
import { showToast } from '@/ui_kit/feedback/overlay';

export async function setOwnAlbumAccess(
  services: Services,
  userId: number,
  isAllowed: boolean,
): Promise<void> {
  // The previous value is taken to be the opposite: granting access goes from false to true.
  const isConfirmed = await mutationQueueOf(services).mutate('albumAccess', userId, {
    from: !isAllowed,
    to: isAllowed,
  });
  if (isConfirmed) showToast(t(isAllowed ? 'albumAccessGiven' : 'albumAccessEnded'));
}
