import type { JsonObject } from '@bufbuild/protobuf';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { ProfileChanges } from '@/app/sync/mutations';
import type { StoredDraft } from './ProfileDraft';

/**
 * Keeps profile changes that the server refuses, for example after the user has saved them offline. If the
 * server refuses one field, all changes are stored as a draft, which the editor restores when it is opened
 * again.
 */
export function restoreDraftOnRefusal(services: Services): void {
  const { cache, currentUser } = services;
  let lastSaved: ProfileChanges = {};
  mutationQueueOf(services).subscribe('profile', (_, values, state) => {
    if (state !== 'refused') {
      lastSaved = values;
      return;
    }
    const { avatar, isFace, backgroundImage, ...refused } = lastSaved;
    if (Object.keys(refused).length === 0) return;
    // After a refusal, `values` are the server's values.
    const draft: StoredDraft = { ...refused, before: values };
    void cache.cacheReplyJson(currentUser.unsentKey('profile_draft'), draft as JsonObject);
  });
}
