import { type LocalPath, pathsIn } from '@/device/files';
import type { Services } from '../services';

type Stores = Pick<Services, 'store' | 'cache'> & Partial<Pick<Services, 'im'>>;

/**
 * Returns the files that drafts, unsent messages and other stored data refer to. After a logout, `im` is
 * undefined, and the store contains the unsent messages.
 */
export async function referencedFiles({ store, cache, im }: Stores): Promise<LocalPath[]> {
  const texts = await Promise.all([cache.accountTexts(), im?.unsentTexts()]);
  return pathsIn([store.texts, ...texts].join());
}
