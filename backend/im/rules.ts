import { ChannelType } from '@/api/schema/gen/im/v1/im_pb';
import { FaceAuthStatus } from '@/api/schema/gen/user/v1/user_pb';
import { ACCEPTED } from '@/im/client/wire/packets';
import type { User } from '../users';
import type { Message, MessageLog } from './messageLog';
import type { People } from './people';
import { SUPPORT } from './systemChannels';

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
const SYSTEM_KINDS = new Set([21, 28, 99]);

export type Draft = Omit<Message, 'id' | 'seq'>;

/** The reason to refuse a user's message, or none. */
export function refusalOf(draft: Draft, people: People, log: MessageLog): number | undefined {
  const sender = people.find(draft.from);
  if (!sender || SYSTEM_KINDS.has(draft.kind)) return SendReason.againstPolicy;
  if (draft.to === SUPPORT) return undefined;
  if (people.isMuted(sender)) return SendReason.againstPolicy;
  if (draft.channelType === ChannelType.ChannelTypeGroup) return undefined;
  const receiver = people.find(draft.to);
  if (!receiver) return SendReason.refusedByReceiver;
  if (people.relations.separated(sender.id, receiver.id)) return SendReason.refusedByReceiver;
  if (receiver.privacy.onlyAcceptVerifiedUserMsg && !isVerified(sender)) return SendReason.refusedByReceiver;
  const earlier = log.in(draft.room);
  const waits = earlier.length > 0 && earlier.every((message) => message.from === draft.from);
  const limited =
    receiver.privacy.onlyOneMsgFromStranger && !people.relations.follows.has(receiver.id, sender.id);
  return waits && limited ? SendReason.oneUntilFollowed : undefined;
}

const isVerified = (user: User) => user.faceStatus === FaceAuthStatus.FaceAuthStatus_Success;
