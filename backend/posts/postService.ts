import type { ServiceImpl } from '@connectrpc/connect';
import { type Post as PostService, PostStatus } from '@/api/schema/gen/feed/v1/feed_pb';
import { truncateText } from '@/ui_kit/text/truncateText';
import type { Backend } from '../backend';
import { type Caller, callerOf } from '../gateway/authentication';
import { feedPageOf, pageOf } from '../gateway/pagination';
import { ALL_REGIONS } from '../places/regions';
import { sharedPageUrl } from '../web/sharedPages';
import { likePost } from './likePost';
import { findPost, findSharable, isHiddenByVisibility, maySee, sourceOf } from './permissions';
import { postCard } from './postCard';
import { postEditing } from './postEditing';
import { coverOf, type Post } from './posts';

/** The methods that load, like and share posts. */
export function postService(backend: Backend): Partial<ServiceImpl<typeof PostService>> {
  const { posts, users, relations, media } = backend;

  /** Returns a page of the posts that the caller may see. Feeds need `feedPageOf`, other lists `pageOf`. */
  const visiblePage = (caller: Caller, found: Post[], last: number, size: number, getPage: typeof pageOf) => {
    const visible = found.filter((post) => maySee(backend, caller.userId, post));
    const page = getPage(visible, ({ at }) => at, last, size);
    return { last: page.last, list: page.list.map((post) => postCard(backend, caller, post)) };
  };

  const inRegion: ServiceImpl<typeof PostService>['getListByCodeAll'] = ({ last, size, code }, context) => {
    const found = posts
      .newest()
      .filter((post) => !post.sourceId && (code === ALL_REGIONS || post.adminCode === code));
    return visiblePage(callerOf(context), found, last, size, feedPageOf);
  };

  return {
    ...postEditing(backend),

    getListByPublic({ last, size }, context) {
      const found = posts.newest().filter((post) => !post.sourceId);
      return visiblePage(callerOf(context), found, last, size, feedPageOf);
    },

    getListByFollow({ last, size }, context) {
      const caller = callerOf(context);
      const found = posts.newest().filter(({ author }) => relations.follows.has(caller.userId, author));
      return visiblePage(caller, found, last, size, feedPageOf);
    },

    getListByCodeNew: inRegion,
    getListByCodeAll: inRegion,

    getListBySelf({ last, size }, context) {
      const caller = callerOf(context);
      return visiblePage(caller, posts.of(caller.userId), last, size, pageOf);
    },

    getListByUser({ last, size, sourceId }, context) {
      return visiblePage(callerOf(context), posts.of(sourceId), last, size, pageOf);
    },

    getListByLike({ userId, last, size }, context) {
      const caller = callerOf(context);
      const isHidden =
        userId !== caller.userId &&
        (users.get(userId)?.settings.HiddenLikingList || relations.eitherBlocks(userId, caller.userId));
      const liked = isHidden ? [] : posts.likes.from(userId);
      const visible = liked.filter(({ to }) => {
        const post = posts.all.get(to);
        return post && maySee(backend, caller.userId, post);
      });
      const page = pageOf(visible, ({ at }) => at, last, size);
      return {
        last: page.last,
        list: page.list.map(({ to }) => postCard(backend, caller, posts.all.getExisting(to))),
      };
    },

    getListByClubId({ clubId, cursor, size }, context) {
      const caller = callerOf(context);
      const found = posts.newest().filter((post) => post.clubId === clubId && !post.sourceId);
      const page = visiblePage(caller, found, cursor, size, pageOf);
      // This list shows only the first picture, and the number of pictures.
      const cards = page.list.map((card) => ({
        ...card,
        images: card.images[0],
        imageCount: card.images.length,
      }));
      return { cursor: page.last, posts: cards };
    },

    getDetail({ postId }, context) {
      const caller = callerOf(context);
      const post = posts.all.get(postId);
      const source = post && sourceOf(backend, post);
      const isRemoved = source && source.status >= PostStatus.RECYCLED_BY_AUTHOR;
      // The app has its own texts for deleted posts.
      if (isRemoved) return { sourceId: source.id, status: source.status };
      if (source && isHiddenByVisibility(backend, caller.userId, source)) {
        const card = postCard(backend, caller, source);
        const { sourceId, visible, author, isFollowing, isFollower, releaseTime } = card;
        return { sourceId, visible, author, isFollowing, isFollower, releaseTime };
      }
      return postCard(backend, caller, findPost(backend, caller.userId, postId));
    },

    likePost({ postId }, context) {
      likePost(backend, callerOf(context).userId, postId);
      return {};
    },

    dislikePost({ postId }, context) {
      const post = posts.all.get(postId);
      posts.likes.remove(callerOf(context).userId, post?.sourceId || postId);
      return {};
    },

    sharePost({ postId }, context) {
      const caller = callerOf(context);
      const post = findSharable(backend, caller.userId, postId);
      const { nickname, avatar } = users.getExisting(post.author).profile;
      return {
        subject: caller.language === 'zh' ? `${nickname}在 Quon 的动态` : `${nickname} on Quon`,
        content: truncateText(post.content, 60),
        image: media.urlOf(coverOf(post) || avatar, caller.userId, 300),
        url: sharedPageUrl(media, 'post', post.id),
      };
    },
  };
}
