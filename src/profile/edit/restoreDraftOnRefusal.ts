import type { JsonObject } from '@bufbuild/protobuf';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { ProfileChanges } from '@/app/sync/mutations';

/**
 * Offline, the app treats a saved profile as accepted, and sends it later. If the server then refuses it
 * because of one field, all changes are stored as a draft for the next visit of the editor.
 */
export function restoreDraftOnRefusal(services: Services): void {
  const { cache, currentUser } = services;
  let lastSaved: ProfileChanges = {};
  mutationQueueOf(services).subscribe('profile', (_, changes, isRolledBack) => {
    const { avatar, isFace, backgroundImage, ...typed } = lastSaved;
    lastSaved = changes;
    if (!isRolledBack || Object.keys(typed).length === 0) return;
    void cache.cacheReplyJson(currentUser.unsentKey('profile_draft'), {
      ...typed,
      before: changes,
    } as JsonObject);
  });
}
