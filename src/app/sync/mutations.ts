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
import type { UnconfirmedWrite } from './conflicts';
import { photoKey } from './photoKey';
import { remotelyChangedFields } from './profileConflicts';
import { requireReply } from './requireReply';

/**
 * A change that the user has made. For a like of the post 12, the name is "like", the subject 12 and the value
 * true. The subject is the id of what changes: a post, a user, a chat, a setting. The value is its new state.
 */
export interface Mutation {
  readonly name: MutationName;
  readonly subject: unknown;
  readonly value: unknown;
  /** Unix time in milliseconds. */
  readonly createdAt: number;
}

/** Identifies the value that a mutation changes. */
export const keyOf = ({ name, subject }: Pick<Mutation, 'name' | 'subject'>) => `${name} ${subject}`;

/**
 * Sends each kind of mutation to the server. Each function is idempotent, and resolves with false if the
 * server refuses the change. The names, subjects and values are stored on phones, so their format can't
 * change.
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
  /**
   * Posts and messages are blocked by separate requests. A
   * user counts as blocked only if both requests succeed.
   */
  block: async (userId: number, { isBlocking, imUid }: Block) => {
    if (!(await blockPosts(userId, isBlocking))) return false;
    if (!imUid || (await blockMessages(imUid, isBlocking))) return true;
    // Undoes the first request, because the second one has failed.
    await blockPosts(userId, !isBlocking);
    return false;
  },

  /**
   * Saves changed fields of the profile. The server can only replace the whole profile, so the current
   * profile is fetched first. Otherwise, changes from other devices would be lost.
   */
  profile: async (_userId: number, changes: ProfileChanges, unconfirmed?: UnconfirmedWrite) => {
    const { $typeName, $unknown, ...profile } = requireReply(await User.getInfo({ unanswered: 'throw' }));
    return User.updateInfo({
      ...profile,
      ...changes,
      ...(unconfirmed && remotelyChangedFields(profile, changes, unconfirmed)),
    });
  },
  background: (_userId: number, picture: string) => User.updateBackground(picture),
  /**
   * Adds a photo to the private album, or removes it if `url` is empty. The server can only replace the whole
   * album, so the current album is fetched first.
   */
  albumPhoto: async (fileName: string, url: string) => {
    const { privateAlbum } = requireReply(await User.getInfo({ unanswered: 'throw' }));
    const others = privateAlbum.filter((photo) => photoKey(photo) !== fileName);
    const isInAlbum = others.length < privateAlbum.length;
    const shouldBeInAlbum = url !== '';
    if (isInAlbum === shouldBeInAlbum) return true;
    return User.updateAlbum(shouldBeInAlbum ? [...others, url] : others);
  },
  /** Allows another user to open the private album, or revokes this permission. */
  albumAccess: (userId: number, isAllowed: boolean) =>
    isAllowed ? UserAlbumPermission.addAllowedUser(userId) : UserAlbumPermission.deleteAllowedUser(userId),

  /**
   * Unlinks a WeChat or QQ account. Accounts are linked on a separate page, so linking sends no request here.
   */
  linked: async (channel: ConnectChannel, isLinked: boolean) => isLinked || UserConnect.unbind(channel),

  /** The account's settings. `name` is the field's name in the API. */
  setting: (name: string, isOn: boolean) => UserSetting.updateUserSetting({ [name]: isOn }),
  privacy: (name: string, isOn: boolean) => SnsSetting.updateUserPrivacySetting({ [name]: isOn }),

  top: (channelId: string, isOn: boolean) => ImUser.setTop(channelId, isOn),
  mute: (channelId: string, isOn: boolean) => ImUser.setMute(isOn, channelId),

  /** Moves a pin (an extra position of the user on the map). The position 0, 0 removes it. */
  pinPlace: (pin: number, { latitude, longitude }: Position) =>
    Product.updateShadowLocation(pin, latitude, longitude),
  pinPower: (pin: number, isOn: boolean) => Product.updateShadowValid(pin, isOn),

  /** Hides a chat's messages up to `newestSeq`, only for this user. */
  clearing: (channelId: string, newestSeq: number) => ImMessage.offset(channelId, newestSeq),
  /**
   * Deletes a conversation up to `newestSeq`. The server can only delete whole conversations, so with newer
   * messages the conversation stays, and only the older messages are hidden.
   */
  deletion: async (channelId: string, newestSeq: number) => {
    if (newestSeq > 0 && !(await ImMessage.offset(channelId, newestSeq))) return false;
    if (await hasNewerMessages(channelId, newestSeq)) return true;
    return ImConversation.delete(channelId);
  },
  /**
   * Marks a conversation as read up to `newestSeq`. The server can only mark whole conversations, so the
   * conversation stays unread if others have written since.
   */
  read: async (channelId: string, { channelType, newestSeq, reader }: ReadState) => {
    if (await hasNewerMessages(channelId, newestSeq, { exceptFrom: reader })) return true;
    return ImConversation.clearUnread(channelId, channelType);
  },
  /** Sends a read receipt for the last message that was read. */
  receipt: (channelId: string, messageId: string) => ImMessage.read(channelId, messageId),
  /** Recalls a message for all participants. */
  recall: (messageId: string, { channelId }: { channelId: string; channelType: number; revoke: boolean }) =>
    ImMessage.revoke(channelId, messageId),
  /** Deletes a message only for this user. */
  messageDeletion: (
    messageId: string,
    { channelId }: { channelId: string; clientMsgNo: string; isDeleted: boolean },
  ) => ImMessage.delete(channelId, [messageId]),
  /**
   * Asks customer service for an answer. If an earlier attempt got no reply, the app first checks whether the
   * answer has arrived as a message, because the question must not be asked twice.
   */
  question: async (
    _clientMsgNo: string,
    { channelId, messageSeq, imUid, text }: SupportQuestion,
    unconfirmed?: UnconfirmedWrite,
  ) => {
    const hasAnswer = unconfirmed && (await hasNewerMessages(channelId, messageSeq, { exceptFrom: imUid }));
    return hasAnswer || System.getNewQaResponse(imUid, text);
  },
} satisfies Record<
  string,
  (subject: never, value: never, unconfirmed?: UnconfirmedWrite) => Promise<boolean>
>;

const blockPosts = (userId: number, isBlocking: boolean) =>
  isBlocking ? SnsBlacklist.add(userId) : SnsBlacklist.delete(userId);

const blockMessages = (imUid: string, isBlocking: boolean) =>
  isBlocking ? ImUser.addBlacklist(imUid) : ImUser.removeBlacklist(imUid);

/** Sends a mutation of any kind. `unconfirmed` is set if an earlier attempt got no answer. */
export function sendMutation(
  { name, subject, value }: Mutation,
  unconfirmed: UnconfirmedWrite | undefined,
): Promise<boolean> {
  // This cast is safe: `MutationQueue.mutate` only accepts a subject and a value that belong to the name.
  const send = mutations[name] as (
    subject: unknown,
    value: unknown,
    unconfirmed?: UnconfirmedWrite,
  ) => Promise<boolean>;
  return send(subject, value, unconfirmed);
}

/** If a reply took longer than this, the phone was probably asleep, and the reply may be outdated. */
const MAX_REPLY_DELAY_MS = 10_000;

/** Whether a chat has messages after `messageSeq`, not counting those from the IM user `exceptFrom`. */
async function hasNewerMessages(
  channelId: string,
  messageSeq: number,
  options: { exceptFrom?: string } = {},
): Promise<boolean> {
  const requestedAt = Date.now();
  const senders = await fetchSendersAfter(channelId, messageSeq);
  if (senders.some((imUid) => imUid !== options.exceptFrom)) return true;
  const isOutdated = Date.now() - requestedAt > MAX_REPLY_DELAY_MS;
  return isOutdated && hasNewerMessages(channelId, messageSeq, options);
}

/** Returns the IM uids of the people who sent the next messages after `messageSeq`. */
async function fetchSendersAfter(channelId: string, messageSeq: number): Promise<string[]> {
  const range = {
    startMessageSeq: messageSeq + 1,
    endMessageSeq: 0,
    limit: 20,
    pullMode: PullMode.PullModeUp,
  };
  const { messages } = requireReply(
    await ImChannel.syncMsg({ channelId, ...range }, { unanswered: 'throw' }),
  );
  return messages.map(({ fromUid }) => fromUid);
}

export type ProfileChanges = Partial<Omit<GetInfoReply, '$typeName' | '$unknown'>>;

interface ReadState {
  channelType: number;
  newestSeq: number;
  reader: string;
}

interface SupportQuestion {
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
