import { t } from '@/app/texts/texts';
import type { People } from '@/people/People';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';

/** For so long a second tap belongs to the first. */
const DOUBLE_TAP_MS = 1000;
let followedAt = 0;

/** A tap follows at once; ending it is asked for. */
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
