import { Product } from '@/api/client/product';
import type { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import type { Services } from '@/app/services';
import type { ChannelKey } from '@/im/client/store/records';
import { type JsonMap, readIntFromJson, readStringFromJson } from '@/im/contents/json';
import { purchasesOf } from '@/paid/Purchases';
import { peopleOf } from '@/people/People';
import type { ImController } from './ImController';
import { showNewUserOrClubBanner } from './showNewUserOrClubBanner';

/** What a command can reach. */
export interface CommandContext {
  services: Services;
  im: ImController;
  /** As in CmdRecord; none for a command that the server has kept. */
  newestRow?: number;
}

type Effect = (context: CommandContext, param: JsonMap) => unknown;
type ChannelEffect = (context: CommandContext, channel: ChannelKey, param: JsonMap) => unknown;

/** Whoever asks for a profile right after it was changed may still get the old one. */
const PROFILE_DELAY = 1000;

const nothing: Effect = () => {};
const refreshProfile: Effect = ({ services }) =>
  setTimeout(() => services.currentUser.refreshCurrentUserIfSet(), PROFILE_DELAY);
/**
 * The first of several recalls may bring them all; others, as of a comment that was deleted, are told by no
 * command.
 */
const syncExtras: ChannelEffect = async ({ im }, channel, param) => {
  const changed = await im.messages.syncMessageExtras(channel);
  const named = readStringFromJson(param, 'message_id');
  for (const message of changed) {
    if (message.extra.revoke) await im.notifier.onRecalled(message, message.messageId === named);
  }
};

/**
 * What each command of the server does. Chats and lists follow the database by themselves. `SyncCmd` and
 * `Block` are only for the moment in which they arrive, and stand with the one who receives them.
 */
export const commands: Record<Exclude<keyof typeof CmdType, 'SyncCmd' | 'Block'>, Effect> = {
  CMD_UNSPECIFIED: nothing,
  SyncMemberInfo: nothing,
  SyncConversationExtra: nothing,

  SyncBanInfo: ({ services }) => services.bans.refresh(),
  Avatar: refreshProfile,
  // It comes once more with the next connection, when its user may have a newer picture that nobody has
  // checked.
  FaceSuccess: (context, param) => {
    refreshProfile(context, param);
    return context.services.currentUser.changeProfile({ isVerified: true });
  },
  PayMember: bought(({ services }) => services.currentUser.refreshMemberInfo()),
  PayShadow: bought(({ services }) => services.currentUser.refreshCurrentUserIfSet()),
  PayCoin: bought(() => Product.getCoin()),

  NewVisitor: ({ im }) => im.visits.set(im.visits.count + 1),
  NewUser: ({ services }, param) =>
    showNewUserOrClubBanner(services, {
      kind: 'user',
      id: readIntFromJson(param, 'id'),
      avatar: readStringFromJson(param, 'avatar'),
      title: readStringFromJson(param, 'nickname'),
    }),
  NewClub: ({ services }, param) =>
    showNewUserOrClubBanner(services, {
      kind: 'place',
      id: readIntFromJson(param, 'quonId'),
      avatar: readStringFromJson(param, 'logo'),
      title: readStringFromJson(param, 'name'),
    }),

  /** Somebody shows the user his private album no longer. */
  SyncProfile: ({ services }, param) =>
    peopleOf(services).patch({ imUid: readStringFromJson(param, 'imUid'), albumPermission: false }),
  SyncFollow: showFollower(true),
  SyncUnFollow: showFollower(false),

  SyncMessageExtra: inChannel(syncExtras),
  SyncImageExchange: inChannel(syncExtras),
  MessageFlamed: inChannel(syncExtras),
  MessageRevoke: inChannel(syncExtras),
  MessageDeleted: inChannel(({ im }, channel, param) => {
    const ids = Array.isArray(param.message_ids) ? param.message_ids : [];
    return im.messages.saveMessageExtras(
      ids.map((id) => ({ ...channel, messageId: String(id), isMutualDeleted: true })),
    );
  }),
  UnreadClear: inChannel(async ({ im, newestRow }, channel) => {
    if (im.mutations.isOwnReadEcho(channel.channelId)) return;
    await im.conversations.updateRedDot(channel, newestRow);
    const conversation = await im.conversations.getConversation(channel);
    if (!conversation?.unreadCount) await im.notifier.onRead(channel);
  }),
};

/** The payment service may never tell that the money has arrived; the goods do. */
function bought(effect: Effect): Effect {
  return (context, param) => Promise.all([effect(context, param), purchasesOf(context.services).refresh()]);
}

/** For commands about one channel; without a whole one they mean nothing. */
function inChannel(effect: ChannelEffect): Effect {
  return (context, param) => {
    const channelId = readStringFromJson(param, 'channel_id');
    const channelType = readIntFromJson(param, 'channel_type');
    return channelId && channelType ? effect(context, { channelId, channelType }, param) : undefined;
  };
}

/** Somebody began or ceased to follow the user. */
function showFollower(isFollower: boolean): Effect {
  return async ({ im, services }, param) => {
    const imUid = readStringFromJson(param, 'imUid');
    if (!imUid) return;
    // Posts know him by his other number only.
    await im.users.load([imUid]);
    peopleOf(services).setFollower(imUid, isFollower);
  };
}
