import { computed, type IComputedValue, untracked } from 'mobx';
import { tileHeight } from '../cards/tileHeight';
import type { PostStore } from '../store/PostStore';
import { WaterfallLayout } from './WaterfallLayout';

/**
 * The layout of a list's tiles. It is recomputed when the list changes or a post changes its height, but not
 * for other changes such as likes: heights are cached until `posts.layoutVersion` changes.
 */
export function computedLayout(
  list: { readonly items: readonly number[] },
  posts: PostStore,
): IComputedValue<WaterfallLayout> {
  const columnOf = new Map<number, number>();
  const heightCache = computed(() => {
    // Reading the version makes MobX create a new cache when the version changes.
    posts.layoutVersion;
    return new Map<number, number>();
  });
  return computed(() => {
    const heights = heightCache.get();
    const heightOf = (postId: number) => {
      const height = heights.get(postId) ?? untracked(() => tileHeight(posts, postId));
      heights.set(postId, height);
      return height;
    };
    return new WaterfallLayout(list.items, heightOf, columnOf);
  });
}
