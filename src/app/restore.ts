import type { DescMessage, MessageShape } from '@bufbuild/protobuf';
import { runInAction } from 'mobx';
import type { LocalCacheService } from './stores/LocalCacheService';

/** A part of a page that a cached reply can fill. */
interface CachedPart<Schema extends DescMessage> {
  /** The key under which the API function caches the reply. */
  key: string;
  schema: Schema;
  /** Whether the server hasn't answered yet. */
  isUnset: () => boolean;
  fill: (reply: MessageShape<Schema>) => void;
}

/** Ties a part's schema to its `fill`; lists of parts hold different messages. */
export const cachedPart = <Schema extends DescMessage>(part: CachedPart<Schema>) =>
  part as unknown as CachedPart<DescMessage>;

/**
 * Shows what a page showed last until its own loads arrive: controllers start it with their first load and don't
 * wait for it. A slow cache changes nothing that is already new. (A `PagedList` does the same for its items.)
 */
export async function restorePageState(
  cache: LocalCacheService,
  parts: readonly CachedPart<DescMessage>[],
): Promise<void> {
  for (const { key, schema, isUnset, fill } of parts) {
    const reply = isUnset() && (await cache.readMessage(key, schema));
    if (reply && isUnset()) runInAction(() => fill(reply));
  }
}
