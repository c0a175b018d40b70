/*
 * Serves the lists of posts, the page of a single post, likes and share links, and adds the
 * methods of postEditing. The lists share one path: collect candidates, drop those that the caller
 * may not see, cut out a page at the cursor, and turn its posts into cards. Filtering comes before
 * paging, so hidden posts don't leave gaps in a page.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import type { Post as PostService } from '@/api/schema/gen/feed/v1/feed_pb';
import { truncateText } from '@/ui_kit/text/truncateText';
import type { Backend } from '../backend';
import { type Caller, callerOf } from '../gateway/authentication';
import { feedPageOf, type Page, pageOf } from '../gateway/pagination';
import { pictureWidths } from '../media/media';
import { ALL_REGIONS } from '../places/regions';
import { sharedPageUrl } from '../web/sharedPages';
import { likePost } from './likePost';
import { findPost, findSharable, isHiddenByVisibility, maySee, sourceOf } from './permissions';
import { postCard } from './postCard';
import { postEditing } from './postEditing';
import { coverOf, isAvailable, type Post } from './posts';

interface PageRequest {
  /** The cursor that the page before this one returned, or 0 for the first page. */
  last: number;
  size: number;
}

/**
 * Lists of posts use the publication time as their cursor, not the id. Cursors must decrease along
 * a list, so posts have to be passed from new to old.
 */
const publishedAt = ({ at }: Post) => at;

/** The methods that load, like and share posts. */
export function postService(backend: Backend): Partial<ServiceImpl<typeof PostService>> {
  const { posts, users, relations, media } = backend;

  // For a forward, maySee also checks the original post, so the forward disappears together with
  // it.
  const visibleTo = ({ userId }: Caller, found: Post[]) =>
    found.filter((post) => maySee(backend, userId, post));

  // Expects posts that passed visibleTo, because postCard relies on the original of a forward to
  // exist.
  const cardsOf = (caller: Caller, { last, list }: Page<Post>) => ({
    last,
    list: list.map((post) => postCard(backend, caller, post)),
  });

  /** Returns a page of one of the app's feeds. Leaves out posts that the caller may not see. */
  const feedPage = (caller: Caller, found: Post[], { last, size }: PageRequest) =>
    cardsOf(caller, feedPageOf(visibleTo(caller, found), publishedAt, last, size));

  /**
   * Returns a page of any other list of posts, such as the posts on a profile. Leaves out posts that the
   * caller may not see.
   */
  const listPage = (caller: Caller, found: Post[], { last, size }: PageRequest) =>
    cardsOf(caller, pageOf(visibleTo(caller, found), publishedAt, last, size));

  // Answers both region methods below. Leaves out forwards, which have a sourceId, and compares
  // region codes exactly unless ALL_REGIONS is requested.
  const inRegion: ServiceImpl<typeof PostService>['getListByCodeAll'] = (request, context) => {
    const { code } = request;
    const found = posts
      .newest()
      .filter((post) => !post.sourceId && (code === ALL_REGIONS || post.adminCode === code));
    return feedPage(callerOf(context), found, request);
  };

  return {
    ...postEditing(backend),

    getListByPublic(request, context) {
      const found = posts.newest().filter((post) => !post.sourceId);
      return feedPage(callerOf(context), found, request);
    },

    getListByFollow(request, context) {
      const caller = callerOf(context);
      // Forwards stay in this feed, even if the caller doesn't follow the author of the original
      // post.
      const found = posts.newest().filter(({ author }) => relations.follows.has(caller.userId, author));
      return feedPage(caller, found, request);
    },

    getListByCodeNew: inRegion,
    getListByCodeAll: inRegion,

    getListBySelf(request, context) {
      const caller = callerOf(context);
      return listPage(caller, posts.of(caller.userId), request);
    },

    // Here, sourceId is the id of the user whose posts are listed, not that of a post.
    getListByUser(request, context) {
      return listPage(callerOf(context), posts.of(request.sourceId), request);
    },

    getListByLike({ userId, last, size }, context) {
      const caller = callerOf(context);
      // Users can always load their own likes. For others, the owner's setting or a block in
      // either direction results in an empty list, not an error.
      const isHidden =
        userId !== caller.userId &&
        (users.get(userId)?.settings.HiddenLikingList || relations.eitherBlocks(userId, caller.userId));
      const liked = isHidden ? [] : posts.likes.from(userId);
      // A liked post may have become hidden since. The filter also ensures that getExisting below
      // finds each post.
      const visible = liked.filter(({ to }) => {
        const post = posts.all.get(to);
        return post && maySee(backend, caller.userId, post);
      });
      // The cursor is the time of the like: a post published at 100 and liked at 500 counts as
      // 500.
      const page = pageOf(visible, ({ at }) => at, last, size);
      return {
        last: page.last,
        list: page.list.map(({ to }) => postCard(backend, caller, posts.all.getExisting(to))),
      };
    },

    getListByClubId({ clubId, cursor, size }, context) {
      const caller = callerOf(context);
      const found = posts.newest().filter((post) => post.clubId === clubId && !post.sourceId);
      const page = listPage(caller, found, { last: cursor, size });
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
      // Returns only the status, because the app shows its own message for deleted posts.
      if (source && !isAvailable(source)) return { sourceId: source.id, status: source.status };
      // A post for followers only gets here if the caller doesn't follow its author. The reduced
      // answer must leave out the content and files, which the full card contains. If a block
      // hides the post as well, isHiddenByVisibility is false and findPost below throws an error.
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
      // Likes belong to the original post: if post 12 forwards post 5, this removes the like of
      // post 5. Visibility isn't checked, so users can take back a like after a post was hidden
      // from them.
      posts.likes.remove(callerOf(context).userId, post?.sourceId || postId);
      return {};
    },

    sharePost({ postId }, context) {
      const caller = callerOf(context);
      // If the caller shares a forward, this is the original post, so the nickname, text and link
      // are those of the original.
      const post = findSharable(backend, caller.userId, postId);
      const { nickname, avatar } = users.getExisting(post.author).profile;
      return {
        subject: caller.language === 'zh' ? `${nickname}在 Quon 的动态` : `${nickname} on Quon`,
        content: truncateText(post.content, 60),
        image: media.urlOf(coverOf(post) || avatar, caller.userId, pictureWidths.preview),
        url: sharedPageUrl(media, 'post', post.id),
      };
    },
  };
}
