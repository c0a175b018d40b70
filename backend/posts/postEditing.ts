import type { ServiceImpl } from '@connectrpc/connect';
import {
  PostReplyPerm,
  type Post as PostService,
  PostStatus,
  PostVisible,
} from '@/api/schema/gen/feed/v1/feed_pb';
import { isBlank } from '@/ui_kit/text/isBlank';
import type { Backend } from '../backend';
import { type Caller, callerOf } from '../gateway/authentication';
import { invalidArgument, permissionDenied } from '../gateway/errors';
import { presentFields } from '../gateway/presentFields';
import { cityAt, isPosition, positionOrUnknown } from '../places/regions';
import { findSharable } from './permissions';
import { filesOf, type Post } from './posts';

/** The methods that publish, forward, change and delete posts. */
export function postEditing(backend: Backend): Partial<ServiceImpl<typeof PostService>> {
  const { posts, media, bans, reviews, notices } = backend;

  const checkMayPost = ({ userId }: Caller) => {
    const ban = bans.of(userId, 'post');
    if (ban)
      throw permissionDenied(`由于${ban.reason}，发布功能受限`, `Posting is restricted: ${ban.reason}`);
  };

  /** Finds a post or forward, and throws an error if it belongs to somebody else. */
  const findOwn = (caller: Caller, postId: number): Post => {
    const post = posts.all.get(postId);
    if (post?.author !== caller.userId)
      throw permissionDenied('只能管理自己的动态', 'You can only manage your own posts');
    return post;
  };

  /** The files of posts that aren't public need signed addresses. */
  const protectFiles = (post: Post) => {
    if (post.visible !== PostVisible.PUBLIC) media.restrict(filesOf(post));
  };

  return {
    publish(request, context) {
      const caller = callerOf(context);
      checkMayPost(caller);
      const { content, mentions, address, clubId, visible, replyPerm, freeDownload, hiddenInMap } = request;
      const picture = ({ url, width, height }: { url: string; width: number; height: number }) => ({
        path: media.claim(url, caller.userId),
        width,
        height,
      });
      const images = request.images.map(picture);
      const { video } = request;
      if (isBlank(content) && images.length === 0 && !video)
        throw invalidArgument('内容不能为空', 'Write something first');
      const place = isPosition(request) ? request : caller.position;
      const post = posts.publish({
        author: caller.userId,
        content,
        mentions,
        images,
        address,
        ...positionOrUnknown(request),
        clubId,
        hiddenInMap,
        freeDownload,
        visible,
        replyPerm,
        video: video && {
          path: media.claim(video.videoUrl, caller.userId),
          cover: picture({ url: video.coverUrl, width: video.coverWidth, height: video.coverHeight }),
          seconds: video.videoDuration,
        },
        adminCode: (place && cityAt(place.lat, place.lng)?.adminCode) ?? '',
        status: PostStatus.INIT,
        sourceId: 0,
      });
      protectFiles(post);
      if (post.status === PostStatus.INIT) reviews.submit('post', post.id);
      return { postId: post.id };
    },

    forward({ originalPostId }, context) {
      const caller = callerOf(context);
      checkMayPost(caller);
      const source = findSharable(backend, caller.userId, originalPostId);
      const forward = posts.publish({
        author: caller.userId,
        content: '',
        mentions: {},
        images: [],
        address: '',
        lat: 0,
        lng: 0,
        clubId: 0,
        adminCode: '',
        hiddenInMap: true,
        freeDownload: false,
        visible: PostVisible.PUBLIC,
        replyPerm: PostReplyPerm.UNLIMITED,
        status: PostStatus.NORMAL,
        sourceId: source.id,
      });
      return { postId: forward.id };
    },

    modifyVisible({ postId, visible }, context) {
      protectFiles(posts.all.patch(findOwn(callerOf(context), postId).id, { visible }));
      return {};
    },

    modifyReplyPerm({ postId, replyPerm }, context) {
      posts.all.patch(findOwn(callerOf(context), postId).id, { replyPerm });
      return {};
    },

    modifyFreeDownload({ postId, freeDownload }, context) {
      posts.all.patch(findOwn(callerOf(context), postId).id, { freeDownload });
      return {};
    },

    deletePost({ postId }, context) {
      const post = findOwn(callerOf(context), postId);
      posts.all.patch(post.id, { status: PostStatus.RECYCLED_BY_AUTHOR });
      // Addresses that others have stored must stop working.
      media.restrict(filesOf(post));
      // Removes the notices for followers and mentioned users, because they lead nowhere now.
      notices.withdraw('post', post.author, { about: post.id });
      notices.withdraw('reply', post.author, { about: `post-${post.id}` });
      return {};
    },

    reportPost(request, context) {
      backend.reviews.report('post', callerOf(context).userId, presentFields(request));
      return {};
    },
  };
}
