import { FeedPost } from '@/api/client/feed';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import { makePostList } from '@/feed/store/makePostList';
import { postStoreOf } from '@/feed/store/postStoreOf';
import type { PagedList } from '@/ui_kit/lists/PagedList';

const PAGE = 21;

/** What the user likes. Whatever he no longer does leaves at once, and so does what its author has deleted. */
export class LikedPosts implements PageController {
  readonly list: PagedList<number>;

  constructor(private readonly services: Services) {
    const posts = postStoreOf(services);
    const { userId } = services.currentUser;
    this.list = makePostList(posts, {
      load: (last) => FeedPost.getListByLike(PAGE, userId, last),
      includes: (postId) => posts.isShown(postId) && (posts.post(postId)?.like ?? false),
    });
  }

  /** The server must have heard of what the user liked on his way here. */
  ready(): void {
    void this.list.restore();
    void mutationQueueOf(this.services).flush('like').then(this.list.refresh);
  }
}
