import { systemAccounts } from '@/api/client/systemAccounts';
import { ChannelType } from '@/api/schema/gen/im/v1/im_pb';
import { ACCEPTED } from '@/im/client/wire/packets';
import { CmdContent, OperationContent, SysTextContent } from '@/im/contents';
import { isReachable, isVerified } from '../people/userStatus';
import type { Stores } from '../stores';
import { findUser } from './findUser';
import type { Draft, Message, MessageLog } from './messageLog';

/**
 * Reason codes for sent messages. The app explains each refusal to the user, who can resend the message only
 * if the code is `failed`.
 */
export const SendReason = {
  accepted: ACCEPTED,
  failed: 2,
  /** One user has blocked the other, or the receiver doesn't accept messages from this sender. */
  refusedByReceiver: 4,
  againstPolicy: 6,
  /** A stranger can send a single message until the receiver answers or follows them. */
  strangerLimitReached: 11,
} as const;

/** Only the server can send these types of messages. */
const SYSTEM_KINDS = new Set<number>([OperationContent.type, SysTextContent.type, CmdContent.type]);

/** Messages from the app are always shorter than this. */
const MAX_CONTENT_LENGTH = 32 * 1024;
/** The `clientMsgNo` of a message from the app is always shorter than this. */
const MAX_CLIENT_MSG_NO_LENGTH = 64;

export const isTooLong = ({ content }: Pick<Message, 'content'>): boolean =>
  content.length > MAX_CONTENT_LENGTH;

/** The reason code if the message must be refused, otherwise undefined. */
export function refusalReason(draft: Draft, backend: Stores, log: MessageLog): number | undefined {
  const sender = findUser(backend, draft.from);
  if (!sender || !isReachable(backend, sender) || SYSTEM_KINDS.has(draft.kind))
    return SendReason.againstPolicy;
  if (isTooLong(draft) || draft.clientMsgNo.length > MAX_CLIENT_MSG_NO_LENGTH)
    return SendReason.againstPolicy;
  if (draft.to === systemAccounts.support || draft.from === systemAccounts.support) return undefined;
  if (backend.bans.of(sender.id, 'im')) return SendReason.againstPolicy;
  if (draft.channelType === ChannelType.ChannelTypeGroup) return undefined;
  const receiver = findUser(backend, draft.to);
  if (!receiver || backend.relations.eitherBlocks(sender.id, receiver.id))
    return SendReason.refusedByReceiver;
  const { onlyAcceptVerifiedUserMsg, onlyOneMsgFromStranger } = receiver.privacy;
  if (onlyAcceptVerifiedUserMsg && !isVerified(sender)) return SendReason.refusedByReceiver;
  const isStranger = onlyOneMsgFromStranger && !backend.relations.follows.has(receiver.id, sender.id);
  const earlier = log.messagesIn(draft.room);
  const unanswered = earlier.every((message) => message.from === draft.from);
  return isStranger && unanswered && earlier.length > 0 ? SendReason.strangerLimitReached : undefined;
}
