import { FeedPost } from '@/api/client/feed';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { makePostList } from '@/feed/store/makePostList';
import { postStoreOf } from '@/feed/store/postStoreOf';
import type { PagedList } from '@/ui_kit/lists/PagedList';

const PAGE_SIZE = 21;

/**
 * The posts that the user likes. A post disappears immediately when the user removes the like or the post is
 * deleted.
 */
export class LikedPostsController implements PageController {
  readonly list: PagedList<number>;

  constructor(private readonly services: Services) {
    const posts = postStoreOf(services);
    const { userId } = services.currentUser;
    this.list = makePostList(posts, {
      load: (last) => FeedPost.getListByLike(PAGE_SIZE, userId, last),
      includes: (postId) => posts.isAvailable(postId) && (posts.post(postId)?.like ?? false),
    });
  }

  ready(): void {
    void this.list.restore();
    // Pending likes are sent first, so that the server's list includes them.
    void mutationQueueOf(this.services).flush('like').then(this.list.refresh);
  }
}
