import { Product } from '@/api/client/product';
import type { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import type { Services } from '@/app/services';
import type { ChannelKey } from '@/im/client/store/records';
import { type JsonMap, readIntFromJson, readStringFromJson } from '@/im/contents/json';
import { purchasesOf } from '@/paid/Purchases';
import { peopleOf } from '@/people/People';
import type { ImController } from './ImController';
import { showNewUserOrClubBanner } from './showNewUserOrClubBanner';

export interface CommandContext {
  services: Services;
  im: ImController;
  /**
   * The row id of the newest message when the command arrived. Undefined for commands that were sent while
   * the phone was offline.
   */
  newestRow?: number;
}

type CommandHandler = (context: CommandContext, param: JsonMap) => unknown;
type ChannelCommandHandler = (context: CommandContext, channel: ChannelKey, param: JsonMap) => unknown;

/** Wait this long before reloading the profile: right after a change, the server may return the old one. */
const PROFILE_DELAY_MS = 1000;

const ignore: CommandHandler = () => {};
const refreshProfile: CommandHandler = ({ services }) =>
  setTimeout(() => services.currentUser.refreshCurrentUserIfSet(), PROFILE_DELAY_MS);
/**
 * Loads all changes to the channel's messages, which may include several recalls. Only the recall that this
 * command names is announced in a notification.
 */
const syncExtras: ChannelCommandHandler = async ({ im }, channel, param) => {
  const changed = await im.messages.syncMessageExtras(channel);
  const recalledId = readStringFromJson(param, 'message_id');
  for (const message of changed) {
    if (message.extra.revoke) await im.notifier.onRecalled(message, message.messageId === recalledId);
  }
};

/**
 * Handlers for the commands from the server. `CommandReceiver` handles `SyncCmd` and `Block` itself, and
 * ignores them when it catches up on missed commands.
 */
export const commands: Record<Exclude<keyof typeof CmdType, 'SyncCmd' | 'Block'>, CommandHandler> = {
  CMD_UNSPECIFIED: ignore,
  SyncMemberInfo: ignore,
  SyncConversationExtra: ignore,

  SyncBanInfo: ({ services }) => services.bans.refresh(),
  Avatar: refreshProfile,
  // When this command arrives late, the user may already have a new picture that isn't verified. So also load
  // the profile from the server.
  FaceSuccess: (context, param) => {
    refreshProfile(context, param);
    return context.services.currentUser.changeProfile({ isVerified: true });
  },
  PayMember: withPurchaseRefresh(({ services }) => services.currentUser.refreshMemberInfo()),
  PayShadow: withPurchaseRefresh(({ services }) => services.currentUser.refreshCurrentUserIfSet()),
  PayCoin: withPurchaseRefresh(() => Product.getCoin()),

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

  /** Another user has withdrawn the permission to see their private album. */
  SyncProfile: ({ services }, param) =>
    peopleOf(services).patch({ imUid: readStringFromJson(param, 'imUid'), albumPermission: false }),
  SyncFollow: setFollower(true),
  SyncUnFollow: setFollower(false),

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

/**
 * Returns a handler that also checks the user's open orders, because the payment service may not have
 * reported a payment yet.
 */
function withPurchaseRefresh(handler: CommandHandler): CommandHandler {
  return (context, param) => Promise.all([handler(context, param), purchasesOf(context.services).refresh()]);
}

/** Returns a handler for commands about a channel. The handler ignores commands that don't name a channel. */
function inChannel(handler: ChannelCommandHandler): CommandHandler {
  return (context, param) => {
    const channelId = readStringFromJson(param, 'channel_id');
    const channelType = readIntFromJson(param, 'channel_type');
    return channelId && channelType ? handler(context, { channelId, channelType }, param) : undefined;
  };
}

function setFollower(isFollower: boolean): CommandHandler {
  return async ({ im, services }, param) => {
    const imUid = readStringFromJson(param, 'imUid');
    if (!imUid) return;
    const people = peopleOf(services);
    // Load the person first: posts refer to people by user id, but this command contains only the IM uid.
    await im.users.load([imUid]);
    people.setFollower(imUid, isFollower);
  };
}
