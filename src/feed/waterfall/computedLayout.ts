import { computed, type IComputedValue, untracked } from 'mobx';
import { tileHeight } from '../cards/tileHeight';
import type { PostStore } from '../store/PostStore';
import { WaterfallLayout } from './WaterfallLayout';

/**
 * Returns the layout of a list's tiles. It is recomputed when the list changes or a post changes its height,
 * but not for other changes such as likes.
 */
export function computedLayout(
  list: { readonly items: readonly number[] },
  posts: PostStore,
): IComputedValue<WaterfallLayout> {
  const columnOf = new Map<number, number>();
  const cachedHeights = computed(() => {
    // Reading the version makes MobX discard the cached heights whenever it changes.
    posts.layoutVersion;
    return new Map<number, number>();
  });
  return computed(() => {
    const heights = cachedHeights.get();
    const heightOf = (postId: number) => {
      const height = heights.get(postId) ?? untracked(() => tileHeight(posts, postId));
      heights.set(postId, height);
      return height;
    };
    return new WaterfallLayout(list.items, heightOf, columnOf);
  });
}
