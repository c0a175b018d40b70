import type { JsonObject } from '@bufbuild/protobuf';
import { compareStructural, reaction } from 'mobx';
import type { Services } from '../services';
import type { LocalCacheService } from './LocalCacheService';
import type { UnsentKey } from './unsentKeys';

const AUTOSAVE_DELAY_MS = 500;

interface Draft {
  /** Returns what to save, or undefined if the input was sent or discarded. */
  read: () => JsonObject | undefined;
  /** Puts a saved draft back into the form. */
  restore: (draft: JsonObject) => unknown;
}

/**
 * Saves the input of a form while the user types, and restores it when the form is opened again, even after a
 * restart. Call the returned function when the form closes.
 */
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
 * Saves the text that the user types on a page, in case the app is closed or the session expires. Closing the
 * page removes the text, because the page has already asked the user whether to discard it.
 */
export function autosaveText(
  { cache, currentUser }: Pick<Services, 'cache' | 'currentUser'>,
  key: UnsentKey,
  read: () => string,
  restore: (text: string) => unknown,
): () => void {
  const stop = autosaveDraft(cache, key, {
    read: () => (read() ? { text: read() } : undefined),
    restore({ text }) {
      // The user may have started to type before the draft was loaded.
      if (!read()) restore(String(text));
    },
  });
  return () => {
    stop();
    if (currentUser.token) void cache.remove(key);
  };
}
