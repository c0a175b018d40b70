import type { JsonObject } from '@bufbuild/protobuf';
import { choicesOf } from '@/app/choices/Choices';
import type { ProfileChanges } from '@/app/choices/mutations';
import type { Services } from '@/app/services';

/** Without a line a save counts at once. Where it is refused later for one field, all that was typed is a draft again. */
export function keepRefusedProfile(services: Services): void {
  const { cache, currentUser } = services;
  let saved: ProfileChanges = {};
  choicesOf(services).follow('profile', (_, profile, isRefused) => {
    const { avatar, isFace, backgroundImage, ...typed } = saved;
    saved = profile;
    if (!isRefused || Object.keys(typed).length === 0) return;
    void cache.cacheReplyJson(currentUser.begunKey('profile_draft'), {
      ...typed,
      before: profile,
    } as JsonObject);
  });
}
