/*
 * Lays out a list with a single post and records the height whenever MobX produces a new layout,
 * so the tests see the result as well as the number of recomputations. `layOutPost` loads the post
 * and starts the observer before it returns, so the first recorded entry is the height at that
 * moment. A test then changes the store through `receivePost` or a patch and checks the recorded
 * entries.
 */
import { autorun } from 'mobx';
import { describe, expect, it, onTestFinished } from 'vitest';
import { makePostPublicInfo } from '@/api/client/feedRecords';
import { PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { mediaHosts } from '@/app/addresses';
import { People } from '@/people/People';
import { PostStore } from '../store/PostStore';
import { computedLayout } from './computedLayout';

const AUTHOR_ID = 3;
const pictureAt = (host: string) => [{ url: `${host}/a.jpg`, width: 300, height: 200 }];
const approvedPicture = pictureAt('https://media.example');

/** The heights of a tile with the gap below it. Without a picture, the tile shows its text in large letters. */
const HEIGHT = { withPicture: 184, withoutPicture: 277 };
const FOLLOWED_LABEL_HEIGHT = 17;

/** Lays out a list with a single post. `heights` records the height of each new layout. */
async function layOutPost(fields: { images: ReturnType<typeof pictureAt> }) {
  const posts = new PostStore(new People({ userId: 7 }));
  const post = { postId: 10, author: { userId: AUTHOR_ID }, content: '早', ...fields };
  // `changes` overrides the fields of `post` under the same id 10, so a second call acts as newer
  // data for the tile that is already laid out.
  const receivePost = (changes = {}) =>
    posts.load(Promise.resolve({ list: [makePostPublicInfo({ ...post, ...changes })] }));
  await receivePost();
  const heights: number[] = [];
  const layout = computedLayout({ items: [10] }, posts);
  // The callback runs at once and again for each new layout object, even one of equal height, so a
  // needless recomputation would add an entry.
  onTestFinished(autorun(() => heights.push(layout.get().height)));
  return { posts, receivePost, heights };
}

describe('the layout of a feed’s tiles', () => {
  it('isn’t computed again when the user likes a post', async () => {
    const { posts, receivePost, heights } = await layOutPost({ images: approvedPicture });
    posts.patch(10, { like: true });
    await receivePost({ likeCount: 5 });
    expect(heights).toHaveLength(1);
  });

  it('is updated when a post’s picture has been approved and can be shown', async () => {
    const { receivePost, heights } = await layOutPost({ images: pictureAt(mediaHosts.underReview) });
    await receivePost({ images: approvedPicture });
    expect(heights).toEqual([HEIGHT.withoutPicture, HEIGHT.withPicture]);
  });

  it('makes room for the “followed” label when the user follows an author', async () => {
    const { posts, heights } = await layOutPost({ images: approvedPicture });
    posts.people.patch({ userId: AUTHOR_ID, isFollowing: true });
    expect(heights).toEqual([HEIGHT.withPicture, HEIGHT.withPicture + FOLLOWED_LABEL_HEIGHT]);
  });

  it('leaves no gap when a post becomes private and disappears', async () => {
    const { receivePost, heights } = await layOutPost({ images: approvedPicture });
    await receivePost({ visible: PostVisible.PRIVATE });
    // `WaterfallLayout` skips a tile of height 0 before it adds the gap, so the total is 0 and not
    // 5.
    expect(heights).toEqual([HEIGHT.withPicture, 0]);
  });
});
