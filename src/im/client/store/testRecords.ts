import { create, type MessageInitShape } from '@bufbuild/protobuf';
import {
  type ConversationInfo,
  ConversationInfoSchema,
  type MessageInfo,
  MessageInfoSchema,
} from '@/api/schema/gen/im/v1/im_pb';
import { encodeMessagePayload, TextContent } from '@/im/contents';
import { MessageFlag, PacketType, type RecvPacket } from '../wire/packets';

/** The IM uid of the signed-in user. */
export const ME = 'quon-1';
/** The IM uid of the other user. */
export const ANN = 'quon-2';

export const text = (words: string) => encodeMessagePayload(TextContent.create({ text: words }));

/**
 * A message from Ann to the user, as it arrives live over the IM connection. Its ids and its text contain its
 * sequence number.
 */
export function liveMessage(messageSeq: number, changes: Partial<RecvPacket> = {}): RecvPacket {
  return {
    type: PacketType.recv,
    flags: MessageFlag.unread,
    setting: 0,
    msgKey: '',
    fromUID: ANN,
    channelId: ME,
    channelType: 1,
    expire: 0,
    clientMsgNo: `message-${messageSeq}`,
    messageId: `id-${messageSeq}`,
    messageSeq,
    messageTime: 1_800_000_000 + messageSeq,
    topic: '',
    payload: text(`message ${messageSeq}`),
    ...changes,
  };
}

/** The same message as it arrives in a sync reply. */
export function syncedMessage(
  messageSeq: number,
  changes: MessageInitShape<typeof MessageInfoSchema> = {},
): MessageInfo {
  return create(MessageInfoSchema, {
    messageId: `id-${messageSeq}`,
    messageSeq: BigInt(messageSeq),
    clientMsgNo: `message-${messageSeq}`,
    fromUid: ANN,
    channelId: ANN,
    channelType: 1,
    timestamp: 1_800_000_000 + messageSeq,
    payloadJson: text(`message ${messageSeq}`),
    ...changes,
  });
}

/** The chat with Ann in the reply to a conversation sync, with these messages. */
export function conversation(
  messageSeqs: number[],
  changes: MessageInitShape<typeof ConversationInfoSchema> = {},
): ConversationInfo {
  const last = messageSeqs.at(-1) ?? 0;
  return create(ConversationInfoSchema, {
    channelId: ANN,
    channelType: 1,
    lastMsgSeq: last,
    lastClientMsgNo: `message-${last}`,
    timestamp: BigInt(1_800_000_000 + last),
    messages: messageSeqs.map((messageSeq) => syncedMessage(messageSeq)),
    ...changes,
  });
}

export const range = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, i) => from + i);
