import { type LocalPath, pathsIn } from '@/device/files';
import type { KeyValueStore } from './KeyValueStore';
import type { LocalCacheService } from './LocalCacheService';

/** The files that drafts and whatever else the phone remembers name. */
export const neededFiles = async (stores: {
  store: KeyValueStore;
  cache: LocalCacheService;
}): Promise<LocalPath[]> => pathsIn(stores.store.texts + (await stores.cache.texts()));
