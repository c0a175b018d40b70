import { t } from '@/app/texts/texts';
import type { People } from '@/people/People';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';

/**
 * If the user taps again within this time after following somebody, the tap is ignored: it is probably a
 * double tap.
 */
const DOUBLE_TAP_MS = 1000;
let lastFollow = { userId: 0, at: 0 };

/** Follows a person immediately, but asks the user before unfollowing. */
export async function toggleFollow(people: People, userId: number): Promise<void> {
  const { isFollowing, nickname } = people.get(userId);
  if (!isFollowing) {
    lastFollow = { userId, at: Date.now() };
    await people.follow(userId);
    return;
  }
  const isDoubleTap = lastFollow.userId === userId && Math.abs(Date.now() - lastFollow.at) < DOUBLE_TAP_MS;
  if (isDoubleTap) return;
  if (await showConfirmDialog({ title: t('unfollowQuestion'), content: nickname }))
    await people.unfollow(userId);
}
