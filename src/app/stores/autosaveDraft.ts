import type { JsonObject } from '@bufbuild/protobuf';
import { compareStructural, reaction } from 'mobx';
import type { Services } from '../services';
import type { LocalCacheService } from './LocalCacheService';
import type { UnsentKey } from './unsentKeys';

/** In ms: an app that is ended while somebody writes loses no more than that. */
const AUTOSAVE_DELAY_MS = 500;

interface Draft {
  /** What to keep; nothing when it has been sent or given up. */
  read: () => JsonObject | undefined;
  /** What an earlier visit left. */
  restore: (draft: JsonObject) => unknown;
}

/** What somebody writes into a form waits for him there, also when the app is ended. Call the answer as the form closes. */
export function autosaveDraft(
  cache: LocalCacheService,
  key: UnsentKey,
  { read, restore }: Draft,
): () => void {
  let isRestored = false;
  const save = () => {
    const draft = read();
    if (draft) void cache.cacheReplyJson(key, draft);
    else if (isRestored) void cache.remove(key);
  };
  void cache.readMap(key).then((draft) => {
    isRestored = true;
    if (draft) restore(draft);
  });
  const stop = reaction(read, save, { delay: AUTOSAVE_DELAY_MS, equals: compareStructural });
  return () => {
    stop();
    save();
  };
}

/**
 * A text that goes with its page, since whoever leaves that is asked: it waits only for somebody whose app or login was
 * ended.
 */
export function autosaveText(
  { cache, currentUser }: Pick<Services, 'cache' | 'currentUser'>,
  key: UnsentKey,
  read: () => string,
  restore: (text: string) => unknown,
): () => void {
  const stop = autosaveDraft(cache, key, {
    read: () => (read() ? { text: read() } : undefined),
    restore: ({ text }) => !read() && restore(String(text)),
  });
  return () => {
    stop();
    if (currentUser.token) void cache.remove(key);
  };
}
