import { ChannelType } from '@/api/schema/gen/im/v1/im_pb';
import { systemAccounts } from '@/im/client/systemAccounts';
import { ACCEPTED } from '@/im/client/wire/packets';
import { CmdContent, OperationContent, SysTextContent } from '@/im/contents';
import { isReachable, isVerified } from '../people/personCard';
import type { Stores } from '../stores';
import { findPerson } from './findPerson';
import type { Message, MessageLog } from './messageLog';

/** How a SEND is answered. Clients show each refusal in its own words; only a failed message can be sent again. */
export const SendReason = {
  accepted: ACCEPTED,
  failed: 2,
  /** One has blocked the other, or the receiver doesn't take messages from such people. */
  refusedByReceiver: 4,
  againstPolicy: 6,
  /** A stranger gets one message until the receiver follows back or answers. */
  oneUntilFollowed: 11,
} as const;

/** Operation cards, system lines and commands: a user who could send them would speak for the product. */
const SYSTEM_KINDS = new Set<number>([OperationContent.type, SysTextContent.type, CmdContent.type]);

/** No phone lets its user write as much. */
const LONGEST_CONTENT = 32 * 1024;
/** Nor numbers his messages at such length. */
const LONGEST_NUMBER = 64;

export type Draft = Omit<Message, 'id' | 'seq'>;

export const isTooLong = ({ content }: Pick<Message, 'content'>): boolean => content.length > LONGEST_CONTENT;

/** The reason to refuse a user's message, or none. */
export function refusalOf(draft: Draft, backend: Stores, log: MessageLog): number | undefined {
  const sender = findPerson(backend, draft.from);
  if (!sender || !isReachable(backend, sender) || SYSTEM_KINDS.has(draft.kind))
    return SendReason.againstPolicy;
  if (isTooLong(draft) || draft.clientMsgNo.length > LONGEST_NUMBER) return SendReason.againstPolicy;
  if (draft.to === systemAccounts.support || draft.from === systemAccounts.support) return undefined;
  if (backend.bans.of(sender.id, 'im')) return SendReason.againstPolicy;
  if (draft.channelType === ChannelType.ChannelTypeGroup) return undefined;
  const receiver = findPerson(backend, draft.to);
  if (!receiver || backend.relations.eitherBlocks(sender.id, receiver.id))
    return SendReason.refusedByReceiver;
  const { onlyAcceptVerifiedUserMsg, onlyOneMsgFromStranger } = receiver.privacy;
  if (onlyAcceptVerifiedUserMsg && !isVerified(sender)) return SendReason.refusedByReceiver;
  const isStranger = onlyOneMsgFromStranger && !backend.relations.follows.has(receiver.id, sender.id);
  const earlier = log.in(draft.room);
  const unanswered = earlier.every((message) => message.from === draft.from);
  return isStranger && unanswered && earlier.length > 0 ? SendReason.oneUntilFollowed : undefined;
}
