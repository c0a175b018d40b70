import type { JsonObject } from '@bufbuild/protobuf';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { ProfileChanges } from '@/app/sync/mutations';

/** Without a line a save counts at once. Where it is refused later for one field, all that was typed is a draft again. */
export function keepRefusedProfile(services: Services): void {
  const { cache, currentUser } = services;
  let saved: ProfileChanges = {};
  mutationQueueOf(services).subscribe('profile', (_, profile, isRolledBack) => {
    const { avatar, isFace, backgroundImage, ...typed } = saved;
    saved = profile;
    if (!isRolledBack || Object.keys(typed).length === 0) return;
    void cache.cacheReplyJson(currentUser.unsentKey('profile_draft'), {
      ...typed,
      before: profile,
    } as JsonObject);
  });
}
