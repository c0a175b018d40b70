import { computed, type IComputedValue, untracked } from 'mobx';
import { tileHeight } from '../cards/tileHeight';
import type { PostStore } from '../store/PostStore';
import { WaterfallLayout } from './WaterfallLayout';

/**
 * The layout of a list's tiles, made anew when the list or the shape of a tile changes. A like changes neither, so
 * heights are remembered and not worked out from posts that are watched.
 */
export function layoutOf(
  list: { readonly items: readonly number[] },
  posts: PostStore,
): IComputedValue<WaterfallLayout> {
  const columnOf = new Map<number, number>();
  const heights = computed(() => {
    posts.reshaped;
    return new Map<number, number>();
  });
  return computed(() => {
    const known = heights.get();
    const heightOf = (postId: number) => {
      const height = known.get(postId) ?? untracked(() => tileHeight(posts, postId));
      known.set(postId, height);
      return height;
    };
    return new WaterfallLayout(list.items, heightOf, columnOf);
  });
}
