import { compareStructural, computed, type IComputedValue, untracked } from 'mobx';
import { tileHeight } from '../cards/tileHeight';
import type { PostStore } from '../store/PostStore';
import { WaterfallLayout } from './WaterfallLayout';

/**
 * The layout of a list's tiles, made anew when the list changes or the user follows somebody: nothing else changes
 * how high a tile is.
 */
export function layoutOf(
  list: { readonly ids: readonly number[] },
  posts: PostStore,
): IComputedValue<WaterfallLayout> {
  const columnOf = new Map<number, number>();
  const followed = computed(() => posts.followed(), { equals: compareStructural });
  const heights = computed(() => {
    followed.get();
    return new Map<number, number>();
  });
  return computed(() => {
    const known = heights.get();
    const heightOf = (postId: number) => {
      const height = known.get(postId) ?? untracked(() => tileHeight(posts, postId));
      known.set(postId, height);
      return height;
    };
    return new WaterfallLayout(list.ids, heightOf, columnOf);
  });
}
