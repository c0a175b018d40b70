import * as schema from '@/api/schema/gen/im/v1/im_pb';
import { callApi, sendAction } from './callApi';
import type { Unanswered } from './sendRequest';

const message = schema.Message.method;
const user = schema.User.method;
const conversation = schema.Conversation.method;
const channel = schema.Channel.method;

/**
 * The server identifies channels by their ids, so most requests contain this type even for groups. Only
 * functions with a parameter `channelType` send the real type.
 */
const anyChannel = { channelType: schema.ChannelType.ChannelTypePerson };

/**
 * Requests about messages. Like all functions below that use `unanswered: 'throw'`, they reject with a
 * ConnectError if no reply arrives, because the caller retries until the server answers.
 */
export const ImMessage = {
  read: (channelId: string, messageId: string) =>
    sendAction(
      message.read,
      { channelId, ...anyChannel, messageId },
      { sendIf: isMessageId(messageId), unanswered: 'throw' },
    ),
  delete: (channelId: string, messageIds: string[]) => {
    const sentIds = messageIds.filter(isMessageId);
    return sendAction(
      message.delete,
      { channelId, ...anyChannel, messageIds: sentIds },
      { sendIf: sentIds.length > 0, unanswered: 'throw' },
    );
  },
  revoke: (channelId: string, messageId: string) =>
    sendAction(
      message.revoke,
      { channelId, ...anyChannel, messageId },
      { sendIf: isMessageId(messageId), unanswered: 'throw' },
    ),
  /** Opens a snap, a photo that can be viewed only once. */
  flame: (channelId: string, messageId: string) =>
    sendAction(
      message.flame,
      { channelId, ...anyChannel, messageId },
      { sendIf: isMessageId(messageId), unanswered: 'retry after timeout' },
    ),
  /** Hides a channel's messages up to `messageSeq`. */
  offset: (channelId: string, messageSeq: number) =>
    sendAction(
      message.offset,
      { channelId, ...anyChannel, messageSeq: BigInt(messageSeq) },
      { unanswered: 'throw' },
    ),
  /** Returns the commands that the server has issued since the given version. */
  syncCmd: (version: number) => callApi(message.syncCmd, { version, limit: 500 }, { unanswered: 'throw' }),
  /** Returns changes to sent messages since the given version, such as recalls. */
  syncExtra: (channelId: string, channelType: schema.ChannelType, version: number) =>
    callApi(message.syncExtra, { channelId, channelType, version: BigInt(version) }, { unanswered: 'throw' }),
};

/** `toUid` is the other user's IM id, which is also the channel id of the private chat with them. */
export const ImUser = {
  getConnInfoNew: () => callApi(user.getConnInfoNew, {}),
  setMute: (mute: boolean, toUid: string) =>
    sendAction(user.setMute, { toUid, mute }, { unanswered: 'throw' }),
  setTop: (toUid: string, top: boolean) => sendAction(user.setTop, { toUid, top }, { unanswered: 'throw' }),
  setRemark: (remark: string, toUid: string) =>
    sendAction(user.setRemark, { toUid, remark }, { unanswered: 'throw' }),
  addBlacklist: (toUid: string) => sendAction(user.addBlacklist, { toUid }, { unanswered: 'throw' }),
  removeBlacklist: (toUid: string) => sendAction(user.removeBlacklist, { toUid }, { unanswered: 'throw' }),
};

export const ImConversation = {
  sync: (lastMsgSeqs: string, msgCount: number, onlyUnread: boolean) =>
    callApi(conversation.sync, { lastMsgSeqs, msgCount, onlyUnread }, { unanswered: 'throw' }),
  delete: (channelId: string) =>
    sendAction(
      conversation.delete,
      { channelId, ...anyChannel },
      { sendIf: channelId !== '', unanswered: 'throw' },
    ),
  clearUnread: (channelId: string, channelType: schema.ChannelType) =>
    sendAction(conversation.clearUnread, { channelId, channelType }, { unanswered: 'throw' }),
};

export const ImChannel = {
  getInfo: (channelId: string, options: { unanswered?: Unanswered } = {}) =>
    callApi(
      channel.getInfo,
      { channelId, ...anyChannel },
      { cache: `simple_by_im_${channelId}`, ...options },
    ),
  syncMsg: (range: MessageRange, options: { unanswered?: Unanswered } = {}) =>
    callApi(
      channel.syncMsg,
      {
        channelId: range.channelId,
        ...anyChannel,
        startMessageSeq: BigInt(range.startMessageSeq),
        endMessageSeq: BigInt(range.endMessageSeq),
        limit: range.limit,
        pullMode: range.pullMode,
      },
      options,
    ),
  /** Starts a photo exchange with the user `toUserId`, or returns the state of the exchange `exchangeId`. */
  prepareImageExchange: (exchange: { exchangeId?: string; toUserId?: number }) =>
    callApi(
      channel.prepareImageExchange,
      exchange,
      exchange.exchangeId ? { unanswered: 'retry after timeout' } : {},
    ),
};

export interface MessageRange {
  channelId: string;
  startMessageSeq: number;
  endMessageSeq: number;
  limit: number;
  pullMode: schema.PullMode;
}

/**
 * Message ids are strings in the app and signed 64-bit integers in
 * the protocol. Messages that haven't been sent yet have no id.
 */
function isMessageId(text: string): boolean {
  return /^-?\d+$/.test(text) && BigInt.asIntN(64, BigInt(text)) === BigInt(text);
}
