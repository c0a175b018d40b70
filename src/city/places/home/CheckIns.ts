import { makeAutoObservable } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import { type LocalFeedInfo, PostType } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Services } from '@/app/services';
import type { Post } from '@/feed/store/Post';
import type { PostStore } from '@/feed/store/PostStore';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { peopleOf } from '@/people/People';
import { type MoreState, PagedList, pagesOf } from '@/ui_kit/lists/PagedList';

/** As much of a post as a place's page shows. */
export interface CheckIn {
  postId: number;
  type: PostType;
  authorId: number;
  content: string;
  /** The first picture, or the video's. */
  cover: string;
  releaseTime: string;
  commentCount: number;
}

/**
 * What people wrote in a place, the newest first. Its list tells of each post with one picture only: the posts
 * themselves live in the store once their page was open, and know more.
 */
export class CheckIns {
  private readonly pages: PagedList<LocalFeedInfo>;
  private readonly store: PostStore;

  constructor(
    services: Services,
    private readonly clubId: number,
  ) {
    this.store = postStoreOf(services);
    const people = peopleOf(services);
    this.pages = new PagedList({
      ...pagesOf(
        (cursor = 0) =>
          people.learnAll(FeedPost.getListByClubId(clubId, cursor), ({ posts }) =>
            posts.flatMap(({ author }) => author ?? []),
          ),
        ({ posts, cursor }) => ({ items: posts, next: (posts.length > 0 && cursor) || undefined }),
      ),
      key: ({ postId }) => postId,
    });
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Begins with what the user has just written here. */
  get posts(): CheckIn[] {
    const listed = this.pages.items.map((info) => this.readInfo(info));
    const known = new Set(listed.map(({ postId }) => postId));
    const published = this.store.published
      .filter(({ postId, clubId }) => clubId === this.clubId && !known.has(postId))
      .map(({ postId }) => readPost(this.store.post(postId)!))
      .reverse();
    return [...published, ...listed].filter(({ postId }) => !this.store.isHidden(postId));
  }

  get more(): MoreState {
    return this.pages.more;
  }

  get loaded(): boolean {
    return this.pages.loaded;
  }

  start(): Promise<void> {
    return this.pages.start();
  }

  async loadMore(): Promise<void> {
    await (this.pages.loaded ? this.pages.loadMore() : this.pages.refresh());
  }

  private readInfo(info: LocalFeedInfo): CheckIn {
    const { postId, type, author, content, images, releaseTime } = info;
    const commentCount = this.store.post(postId)?.commentCount ?? info.commentCount;
    const cover = images?.url ?? '';
    return { postId, type, authorId: author?.userId ?? 0, content, cover, releaseTime, commentCount };
  }
}

function readPost({
  postId,
  type,
  authorId,
  content,
  images,
  video,
  releaseTime,
  commentCount,
}: Post): CheckIn {
  const cover = (type === PostType.VIDEO ? video?.coverUrl : images[0]?.url) ?? '';
  return { postId, type, authorId, content, cover, releaseTime, commentCount };
}
