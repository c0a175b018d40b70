import { FeedPost } from '@/api/client/feed';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { makePostList } from '@/feed/store/makePostList';
import { postStoreOf } from '@/feed/store/postStoreOf';
import type { PagedList } from '@/ui_kit/lists/PagedList';

/** The server expects a page size only for the user's own posts. */
const OWN_POSTS_PAGE_SIZE = 20;

interface Author {
  readonly userId: number;
}

export function authorPosts(services: Services, author: Author): PagedList<number> {
  const isOwn = () => author.userId === services.currentUser.userId;
  return makePostList(postStoreOf(services), {
    load: (last) =>
      isOwn()
        ? FeedPost.getListBySelf(OWN_POSTS_PAGE_SIZE, last)
        : FeedPost.getListByUser(author.userId, last),
    includesPublished: isOwn,
  });
}

/** After the signed-in user has followed the author, loads the posts that only followers can see. */
export const updateAfterFollow = (services: Services, author: Author, posts: PagedList<number>): Disposer =>
  mutationQueueOf(services).onSettled('follow', (userId, { isFollowing }) => {
    if (userId === author.userId && isFollowing) void posts.prependNew();
  });
