import { type LocalPath, pathsIn } from '@/device/files';
import type { Services } from '../services';

type Needed = Pick<Services, 'store' | 'cache'> & Partial<Pick<Services, 'im'>>;

/**
 * The files that drafts, unsent messages and whatever else the phone remembers name. After a logout, the store has the
 * unsent messages.
 */
export async function neededFiles({ store, cache, im }: Needed): Promise<LocalPath[]> {
  const texts = await Promise.all([cache.ownTexts(), im?.unsentTexts()]);
  return pathsIn([store.texts, ...texts].join());
}
