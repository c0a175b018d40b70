import type { HandlerContext, ServiceImpl } from '@connectrpc/connect';
import {
  type Post as PostService,
  PostStatus,
  PostVisible,
  type PublishPostReq,
} from '@/api/schema/gen/feed/v1/feed_pb';
import { isBlank } from '@/ui_kit/text/isBlank';
import type { Backend } from '../backend';
import { type Caller, callerOf } from '../gateway/authentication';
import { invalidArgument, permissionDenied } from '../gateway/errors';
import { presentFields } from '../gateway/presentFields';
import { cityAt, positionOrUnknown } from '../places/regions';
import { findSharable } from './permissions';
import { filesOf, forwardOf, type Picture, type Post } from './posts';

/** The methods that publish, forward, change and delete posts. */
export function postEditing(backend: Backend): Partial<ServiceImpl<typeof PostService>> {
  const { posts, media, bans, reviews, notices } = backend;

  const checkMayPost = ({ userId }: Caller) => {
    const ban = bans.of(userId, 'post');
    if (ban)
      throw permissionDenied(`由于${ban.reason}，发布功能受限`, `Posting is restricted: ${ban.reason}`);
  };

  /**
   * Finds one of the caller's own posts or forwards. Throws an error if the post belongs to another user.
   */
  const findOwn = (postId: number, context: HandlerContext): Post => {
    const post = posts.all.get(postId);
    if (post?.author !== callerOf(context).userId)
      throw permissionDenied('只能管理自己的动态', 'You can only manage your own posts');
    return post;
  };

  /** Requires signed URLs for the files of a post as long as it isn't public. */
  const protectFiles = (post: Post) => {
    if (post.visible === PostVisible.PUBLIC) media.unrestrict(filesOf(post));
    else media.restrict(filesOf(post));
  };

  /** The uploaded pictures and video in a request. Throws an error if they don't belong to the user. */
  const readMedia = ({ images, video }: PublishPostReq, userId: number): Pick<Post, 'images' | 'video'> => {
    const readPicture = (url: string, width: number, height: number): Picture => ({
      path: media.claim(url, userId),
      width,
      height,
    });
    return {
      images: images.map(({ url, width, height }) => readPicture(url, width, height)),
      video: video && {
        path: media.claim(video.videoUrl, userId),
        cover: readPicture(video.coverUrl, video.coverWidth, video.coverHeight),
        seconds: video.videoDuration,
      },
    };
  };

  return {
    publish(request, context) {
      const caller = callerOf(context);
      checkMayPost(caller);
      const { images, video } = readMedia(request, caller.userId);
      if (isBlank(request.content) && images.length === 0 && !video)
        throw invalidArgument('内容不能为空', 'Write something first');
      const post = posts.publish({
        author: caller.userId,
        content: request.content,
        mentions: request.mentions,
        images,
        video,
        address: request.address,
        ...positionOrUnknown(request),
        adminCode: cityAt(request.lat, request.lng)?.adminCode ?? '',
        clubId: request.clubId,
        hiddenInMap: request.hiddenInMap,
        freeDownload: request.freeDownload,
        visible: request.visible,
        replyPerm: request.replyPerm,
        status: PostStatus.INIT,
        sourceId: 0,
      });
      protectFiles(post);
      // If the app repeats a request, `posts.publish` returns the earlier post. It may already be approved.
      if (post.status === PostStatus.INIT) reviews.submit('post', post.id);
      return { postId: post.id };
    },

    forward({ originalPostId }, context) {
      const caller = callerOf(context);
      checkMayPost(caller);
      const source = findSharable(backend, caller.userId, originalPostId);
      const forward = posts.publish(forwardOf(source, caller.userId));
      return { postId: forward.id };
    },

    modifyVisible({ postId, visible }, context) {
      const { id } = findOwn(postId, context);
      protectFiles(posts.all.patch(id, { visible }));
      return {};
    },

    modifyReplyPerm({ postId, replyPerm }, context) {
      const { id } = findOwn(postId, context);
      posts.all.patch(id, { replyPerm });
      return {};
    },

    modifyFreeDownload({ postId, freeDownload }, context) {
      const { id } = findOwn(postId, context);
      posts.all.patch(id, { freeDownload });
      return {};
    },

    deletePost({ postId }, context) {
      const post = findOwn(postId, context);
      posts.all.patch(post.id, { status: PostStatus.RECYCLED_BY_AUTHOR });
      // Invalidates the URLs of the files, which other users may have stored.
      media.restrict(filesOf(post));
      // Followers and mentioned users got notices that link to the post.
      notices.remove({ kind: 'post', from: post.author, about: post.id });
      notices.remove({ kind: 'reply', from: post.author, about: `post-${post.id}` });
      return {};
    },

    reportPost(request, context) {
      backend.reviews.report('post', callerOf(context).userId, presentFields(request));
      return {};
    },
  };
}
