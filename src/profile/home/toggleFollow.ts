import { t } from '@/app/texts/texts';
import type { People } from '@/people/People';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';

/** A tap follows at once; ending it is asked for. */
export async function toggleFollow(people: People, userId: number): Promise<void> {
  const { isFollowing, nickname } = people.of(userId);
  if (!isFollowing) await people.follow(userId);
  else if (await showConfirmDialog({ title: t('unfollowQuestion'), content: nickname }))
    await people.unfollow(userId);
}
