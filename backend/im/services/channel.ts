/*
 * Answers the apps' requests about a single chat: its title bar and settings, a page of its
 * messages, and the start or state of a photo swap. Every request is answered from the caller's
 * point of view, whose uid comes from the authenticated context and not from the request. A
 * channel id can name a group, a system account or a person, and they are tried in that order.
 * Messages go through `history`, which picks the page and shapes each message for the caller.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import { isSystemAccount } from '@/api/client/systemAccounts';
import {
  type Channel,
  ChannelType,
  PullMode,
  type SyncChannelMessageReq,
} from '@/api/schema/gen/im/v1/im_pb';
import { isSettingOn } from '../../accounts/switches';
import { imUidOf, type User, userIdOf } from '../../accounts/users';
import type { Backend } from '../../backend';
import { type Caller, callerOf } from '../../gateway/authentication';
import { invalidArgument, notFound } from '../../gateway/errors';
import { userCard } from '../../people/userCard';
import { statusOf } from '../../people/userStatus';
import type { MessageRange } from '../history';
import { systemNames } from '../systemNames';

export function channelService(backend: Backend): ServiceImpl<typeof Channel> {
  const { users, media } = backend;
  const { chats, history, swaps } = backend.messenger;

  /** What the title bar of a chat shows. */
  const describeChat = (caller: Caller, channelId: string) => {
    const group = chats.groups.get(channelId);
    if (group) {
      const logo = media.urlOf(group.logo, caller.userId);
      return { channelType: ChannelType.ChannelTypeGroup, name: group.name, logo };
    }
    const channelType = ChannelType.ChannelTypePerson;
    if (isSystemAccount(channelId)) return { channelType, name: systemNames[channelId] };
    // An id that can't be read as a user's is looked up as 0, so it ends in the same "not found"
    // as a user who doesn't exist.
    const user = users.get(userIdOf(channelId) ?? 0);
    if (!user) throw notFound('会话不存在', 'Chat not found');
    return { channelType, ...partnerInfo(backend, caller, user) };
  };

  return {
    getInfo({ channelId }, context) {
      const caller = callerOf(context);
      // Read from the caller's view, as both sides of a chat have their own settings.
      const { mute, stick } = chats.views.of(imUidOf(caller.userId), channelId);
      return { channelId, mute, stick, receipt: true, ...describeChat(caller, channelId) };
    },

    syncMsg(request, context) {
      const uid = imUidOf(callerOf(context).userId);
      const { channelId, startMessageSeq, endMessageSeq } = request;
      const messages = history.page(uid, channelId, readRange(request));
      return {
        startMessageSeq,
        endMessageSeq,
        messages: messages.map((message) => history.info(uid, message)),
      };
    },

    /**
     * If `exchangeId` is set, returns whether the user can still answer this photo swap. Otherwise, starts a
     * new one.
     */
    prepareImageExchange({ exchangeId, toUserId }, context) {
      const uid = imUidOf(callerOf(context).userId);
      if (exchangeId) {
        const expired = swaps.offerState(exchangeId) === 'expired';
        return { exchangeId, canSend: swaps.canAnswer(exchangeId, uid), expired };
      }
      // Checked before the swap is started, so that none is created for a user who doesn't exist.
      if (!users.get(toUserId)) throw invalidArgument('用户不存在', 'User not found');
      return { exchangeId: swaps.start(uid, imUidOf(toUserId)), canSend: true };
    },
  };
}

/** Reads the requested part of a chat. In requests, 0 stands for a missing sequence number. */
function readRange({ startMessageSeq, endMessageSeq, limit, pullMode }: SyncChannelMessageReq): MessageRange {
  // A start of 0 and an end of 50 become undefined and 50. The history thus never takes the 0 for
  // a real position.
  const [start, end] = [startMessageSeq, endMessageSeq].map((seq) => (seq > 0 ? Number(seq) : undefined));
  // If a request has no start, the app expects the newest messages in both pull modes.
  const direction = pullMode === PullMode.PullModeUp && start !== undefined ? 'newer' : 'older';
  // Pulling up from 120 reads newer messages, but pulling up with a start of 0 reads older ones. A
  // limit of 0 is left open for the history to decide.
  return { direction, start, end, limit: limit > 0 ? limit : undefined };
}

/** Data about the other user in a chat: what the title bar shows, and what the caller may do. */
function partnerInfo(backend: Backend, caller: Caller, user: User) {
  const card = userCard(backend, caller, user);
  const { chats } = backend.messenger;
  // `hasSentFirstMsg` compares senders with this uid, so messages from the partner don't count.
  // The search stops at the first one from the caller.
  const me = imUidOf(caller.userId);
  // The card is spread first inside `user`, so the fields after it win over any of the same name.
  // Read receipts are reported as disabled only if the partner's setting is on and
  // `card.isFollower` is false.
  return {
    name: card.nickname,
    logo: card.avatar,
    remark: card.remark,
    user: {
      ...card,
      onlyAcceptVerifiedUserMsg: user.privacy.onlyAcceptVerifiedUserMsg,
      onlyOneMsgFromStranger: user.privacy.onlyOneMsgFromStranger,
      status: statusOf(backend, user) as number,
      isBlocking: backend.relations.blocks.has(caller.userId, user.id),
      disableReadReceiptForStranger:
        isSettingOn(backend, user, 'disableReadReceiptForStranger') && !card.isFollower,
      hasSentFirstMsg: chats.log
        .messagesIn(chats.roomOf(me, card.imUid))
        .some((message) => message.from === me),
    },
  };
}
