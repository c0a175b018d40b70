import { FeedComment, FeedPost } from '@/api/client/feed';
import { ImChannel, ImConversation, ImMessage, ImUser } from '@/api/client/im';
import { Product } from '@/api/client/product';
import { SnsBlacklist, SnsRelation, SnsSetting } from '@/api/client/sns';
import { System } from '@/api/client/system';
import { User, UserAlbumPermission, UserConnect, UserSetting } from '@/api/client/user';
import type { PostReplyPerm, PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import { PullMode } from '@/api/schema/gen/im/v1/im_pb';
import type { ConnectChannel, GetInfoReply } from '@/api/schema/gen/user/v1/user_pb';
import type { Position } from '@/device/positioning';
import { remotelyChangedFields, type UnconfirmedWrite } from './conflicts';
import { photoKey } from './photoKey';
import { requireReply } from './Submissions';

/**
 * How the server hears of a choice, also in a later run of the app. Names, subjects and values are stored formats.
 * Each is idempotent, for it says a state; false when the server refuses.
 */
export const mutations = {
  like: (postId: number, like: boolean) => (like ? FeedPost.likePost(postId) : FeedPost.dislikePost(postId)),
  visible: (postId: number, visible: PostVisible) => FeedPost.modifyVisible(postId, visible),
  replyPerm: (postId: number, replyPerm: PostReplyPerm) => FeedPost.modifyReplyPerm(postId, replyPerm),
  freeDownload: (postId: number, isFree: boolean) => FeedPost.modifyFreeDownload(isFree, postId),
  commentLike: (commentId: number, like: boolean) =>
    like ? FeedComment.likeComment(commentId) : FeedComment.dislikeComment(commentId),

  postDeletion: (postId: number, _: boolean) => FeedPost.deletePost(postId),
  commentDeletion: (commentId: number, _: boolean) => FeedComment.deleteComment(commentId),

  follow: (userId: number, { isFollowing }: { isFollowing: boolean }) =>
    isFollowing ? SnsRelation.follow(userId) : SnsRelation.unfollow(userId),
  removeFollower: (userId: number, _: { isFollower: false }) => SnsRelation.unfollowReverse(userId),
  alias: (_userId: number, { alias, imUid = '' }: { alias: string; imUid?: string }) =>
    ImUser.setRemark(alias, imUid),
  /** His posts and his messages are blocked at two places: only together they keep somebody away. */
  block: async (userId: number, { isBlocking, imUid }: Block) => {
    const change = (isBlocked: boolean) =>
      isBlocked ? SnsBlacklist.add(userId) : SnsBlacklist.delete(userId);
    if (!(await change(isBlocking))) return false;
    const isDone =
      !imUid || (await (isBlocking ? ImUser.addBlacklist(imUid) : ImUser.removeBlacklist(imUid)));
    // Half a block would look like none.
    if (!isDone) await change(!isBlocking);
    return isDone;
  },

  /** The back end takes the profile as a whole: what another phone has saved meanwhile stays. */
  profile: async (_userId: number, changes: ProfileChanges, unconfirmed?: UnconfirmedWrite) => {
    const { $typeName, $unknown, ...profile } = requireReply(await User.getInfo({ throwIfUnanswered: true }));
    return User.updateInfo({
      ...profile,
      ...changes,
      ...(unconfirmed && remotelyChangedFields(profile, changes, unconfirmed)),
    });
  },
  background: (_userId: number, picture: string) => User.updateBackground(picture),
  /** The same goes for the private album: a photo is there under its address, or without one it isn't. */
  albumPhoto: async (name: string, address: string) => {
    const { privateAlbum } = requireReply(await User.getInfo({ throwIfUnanswered: true }));
    const others = privateAlbum.filter((photo) => photoKey(photo) !== name);
    const isThere = others.length < privateAlbum.length;
    return isThere === (address !== '') || User.updateAlbum(address ? [...others, address] : others);
  },
  /** Whether somebody may look into the private album. */
  albumAccess: (userId: number, isAllowed: boolean) =>
    isAllowed ? UserAlbumPermission.addAllowedUser(userId) : UserAlbumPermission.deleteAllowedUser(userId),

  /** An account elsewhere that opens this one. It is linked on a page of its own, and told here that it was. */
  linked: async (channel: ConnectChannel, isLinked: boolean) => isLinked || UserConnect.unbind(channel),

  /** The account's switches, by the names that the back end gives them. */
  setting: (name: string, isOn: boolean) => UserSetting.updateUserSetting({ [name]: isOn }),
  privacy: (name: string, isOn: boolean) => SnsSetting.updateUserPrivacySetting({ [name]: isOn }),

  /** Whether a chat stands above the others, and whether it is silent. */
  top: (channelId: string, isOn: boolean) => ImUser.setTop(channelId, isOn),
  mute: (channelId: string, isOn: boolean) => ImUser.setMute(isOn, channelId),

  /** At 0, 0 a pin isn't on the map. */
  pinPlace: (pin: number, { latitude, longitude }: Position) =>
    Product.updateShadowLocation(pin, latitude, longitude),
  pinPower: (pin: number, isOn: boolean) => Product.updateShadowValid(pin, isOn),

  /** What was said up to this message is gone for the user. */
  clearing: (channelId: string, newestSeq: number) => ImMessage.offset(channelId, newestSeq),
  /** Takes a conversation away up to this message. The server can only take away all: not if somebody has written since. */
  deletion: async (channelId: string, newestSeq: number) => {
    if (newestSeq > 0 && !(await ImMessage.offset(channelId, newestSeq))) return false;
    return (await hasNews(channelId, newestSeq)) || ImConversation.delete(channelId);
  },
  /** What has been seen of a conversation, by whom: the server only knows "all". */
  read: async (channelId: string, { channelType, newestSeq, reader }: Reading) =>
    (await hasNews(channelId, newestSeq, reader)) || ImConversation.clearUnread(channelId, channelType, true),
  /** The last message whose writer may know that it was read. */
  receipt: (channelId: string, messageId: string) => ImMessage.read(channelId, messageId),
  /** A message is taken back from everybody. */
  recall: (messageId: string, { channelId }: { channelId: string; channelType: number; revoke: boolean }) =>
    ImMessage.revoke(channelId, messageId),
  /** A message is gone for the user alone. */
  messageDeletion: (
    messageId: string,
    { channelId }: { channelId: string; clientMsgNo: string; isDeleted: boolean },
  ) => ImMessage.delete(channelId, [messageId]),
  /** The support is to answer a message. That is no state: where nobody knows whether it was asked, its answer tells. */
  question: async (
    _clientMsgNo: string,
    { channelId, messageSeq, imUid, text }: Question,
    unconfirmed?: UnconfirmedWrite,
  ) => (unconfirmed && (await hasNews(channelId, messageSeq, imUid))) || System.getNewQaResponse(imUid, text),
} satisfies Record<
  string,
  (subject: never, value: never, unconfirmed?: UnconfirmedWrite) => Promise<boolean>
>;

/** In ms: no call takes longer, but the phone may sleep in the middle of one. */
const LONGEST_CALL = 10_000;

/** Whether somebody, other than the reader, has written since a message: as of now, not of before the phone slept. */
async function hasNews(channelId: string, newestSeq: number, reader?: string): Promise<boolean> {
  const requestedAt = Date.now();
  const writers = await writersAfter(channelId, newestSeq);
  if (writers.some((uid) => uid !== reader)) return true;
  return Date.now() - requestedAt > LONGEST_CALL && hasNews(channelId, newestSeq, reader);
}

async function writersAfter(channelId: string, newestSeq: number): Promise<string[]> {
  const range = {
    startMessageSeq: newestSeq + 1,
    endMessageSeq: 0,
    limit: 20,
    pullMode: PullMode.PullModeUp,
  };
  const { messages } = requireReply(await ImChannel.syncMsg({ channelId, ...range }, true));
  return messages.map(({ fromUid }) => fromUid);
}

/** What changes one and the same thing is told one by one. */
export const scopeOf = (name: MutationName, subject: unknown) => (name === 'albumPhoto' ? name : subject);

/** The field of an earlier choice of another kind that doesn't hold any more after this one, nor in the next run. */
export const overrides: { readonly [Name in MutationName]?: readonly [name: MutationName, field: string] } = {
  block: ['follow', 'isFollowing'],
  background: ['profile', 'backgroundImage'],
};

export type ProfileChanges = Partial<Omit<GetInfoReply, '$typeName' | '$unknown'>>;

interface Reading {
  channelType: number;
  newestSeq: number;
  reader: string;
}

interface Question {
  channelId: string;
  messageSeq: number;
  imUid: string;
  text: string;
}

interface Block {
  isBlocking: boolean;
  imUid?: string;
  isFollowing?: false;
  isFollower?: false;
}

export type MutationName = keyof typeof mutations;
export type Subject<Name extends MutationName> = Parameters<(typeof mutations)[Name]>[0];
export type Value<Name extends MutationName> = Parameters<(typeof mutations)[Name]>[1];
