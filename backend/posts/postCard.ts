import type { MessageInitShape } from '@bufbuild/protobuf';
import type {
  CommentInfoSchema,
  CommentSubInfoSchema,
  GetDetailReplySchema,
  PostPublicInfoSchema,
} from '@/api/schema/gen/feed/v1/feed_pb';
import type { Backend } from '../backend';
import { timeLabel } from '../formatting';
import type { Caller } from '../gateway/authentication';
import { pictureWidths } from '../media/media';
import { ipRegionOf, userCard } from '../people/userCard';
import { isVerified } from '../people/userStatus';
import { visibleOrigin } from '../people/visiblePosition';
import { cityAt } from '../places/regions';
import type { Stores } from '../stores';
import { seesActivityOf, visibleComments } from './permissions';
import { type Comment, type Picture, type Post, typeOf } from './posts';

/** The fields of a post in a list, and on its own page. */
type PostFields = MessageInitShape<typeof PostPublicInfoSchema> &
  MessageInitShape<typeof GetDetailReplySchema>;

/** The fields of a comment, and of a reply to a comment. Their names differ, although they have the same data. */
type CommentFields = MessageInitShape<typeof CommentInfoSchema> &
  MessageInitShape<typeof CommentSubInfoSchema>;

/**
 * Returns a post that the caller may see. If the post forwards another one, the result has the author and the
 * content of the original post, which always exists: without it, nobody may see the post.
 */
export function postCard(backend: Backend, caller: Caller, post: Post) {
  const { posts, users, relations, media, now } = backend;
  const isForward = post.sourceId > 0;
  const source = isForward ? posts.all.getExisting(post.sourceId) : post;
  const pictureCard = ({ path, width, height }: Picture) => ({
    url: media.urlOf(path, caller.userId, pictureWidths.screen),
    width,
    height,
  });
  const { video } = source;
  return {
    postId: post.id,
    sourceId: source.id,
    type: typeOf(source),
    author: userCard(backend, caller, users.getExisting(source.author)),
    forwardUser: isForward ? userCard(backend, caller, users.getExisting(post.author)) : undefined,
    content: source.content,
    mentions: mentionsIn(backend, source),
    images: source.images.map(pictureCard),
    hdImages: source.images.map(({ path }) => media.urlOf(path, caller.userId)),
    video: video && {
      coverUrl: media.urlOf(video.cover.path, caller.userId, pictureWidths.screen),
      coverWidth: video.cover.width,
      coverHeight: video.cover.height,
      videoUrl: media.urlOf(video.path, caller.userId),
      videoDuration: video.seconds,
    },
    address: source.address,
    ...visibleOrigin(backend, source),
    releaseTime: timeLabel(post.at, now(), caller.language),
    likeCount: posts.likes.countTo(source.id),
    commentCount: visibleComments(backend, caller.userId, source.id).length,
    forwardCount: posts.forwardCount(source.id),
    like: posts.likes.has(caller.userId, source.id),
    isFollowing: relations.follows.has(caller.userId, source.author),
    isFollower: relations.follows.has(source.author, caller.userId),
    status: source.status,
    visible: source.visible,
    replyPerm: source.replyPerm,
    freeDownload: source.freeDownload,
    clubInfo: backend.places.card(source.clubId, caller.userId),
    ipRegion: ipRegionOfPost(backend, source),
  } satisfies PostFields;
}

/**
 * The region in which the author published the post, or in which they were last online if the post has no
 * position. IP addresses say nothing about the region, because all users have the address of this computer.
 */
const ipRegionOfPost = (backend: Backend, { lat, lng, author }: Post): string =>
  cityAt(lat, lng)?.region ?? ipRegionOf(backend, author);

/** Returns a comment or a reply. */
export function commentCard(backend: Backend, caller: Caller, comment: Comment, post: Post) {
  const { posts, users, media, now } = backend;
  const authorCard = (userId: number) => {
    const user = users.getExisting(userId);
    return { ...userCard(backend, caller, user), verified: isVerified(user) };
  };
  const author = authorCard(comment.author);
  const answered = posts.comments.get(comment.replyId);
  return {
    commentId: comment.id,
    subCommentId: comment.id,
    author,
    user: author,
    replyId: comment.replyId,
    replyUser:
      answered && seesActivityOf(backend, caller.userId, answered.author)
        ? authorCard(answered.author)
        : undefined,
    content: comment.content,
    image: media.urlOf(comment.image, caller.userId, pictureWidths.screen),
    mentions: mentionsIn(backend, comment),
    releaseTime: timeLabel(comment.at, now(), caller.language),
    likeCount: posts.commentLikes.countTo(comment.id),
    like: posts.commentLikes.has(caller.userId, comment.id),
    likedByAuthor: posts.commentLikes.has(post.author, comment.id),
    approved: true,
    ipRegion: ipRegionOf(backend, comment.author),
    isPostAuthor: comment.author === post.author,
  } satisfies CommentFields;
}

/**
 * Returns the mentioned users' ids by nickname. Leaves out users who have blocked the author, or whom the
 * author has blocked.
 */
export const mentionsIn = ({ relations }: Stores, { author, mentions }: Pick<Post, 'author' | 'mentions'>) =>
  Object.fromEntries(Object.entries(mentions).filter(([, named]) => !relations.eitherBlocks(author, named)));
