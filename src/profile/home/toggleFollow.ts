import { t } from '@/app/texts/texts';
import type { People } from '@/people/People';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';

/** An unfollow within this time after a follow is ignored, because it's probably a double tap. */
const DOUBLE_TAP_MS = 1000;
let followedAt = 0;

/** Follows a person immediately, but asks before it unfollows them. */
export async function toggleFollow(people: People, userId: number): Promise<void> {
  const { isFollowing, nickname } = people.get(userId);
  if (!isFollowing) {
    followedAt = Date.now();
    await people.follow(userId);
    return;
  }
  if (Math.abs(Date.now() - followedAt) < DOUBLE_TAP_MS) return;
  if (await showConfirmDialog({ title: t('unfollowQuestion'), content: nickname }))
    await people.unfollow(userId);
}
