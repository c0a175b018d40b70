import { when } from 'mobx';
import { ImChannel } from '@/api/client/im';
import { systemAccounts } from '@/api/client/systemAccounts';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { isAppVisible } from '@/device/lifecycle';
import type { ImClient } from '@/im/client/ImClient';
import {
  type ChannelKey,
  ChannelType,
  type ConversationItem,
  type MessageRecord,
} from '@/im/client/store/records';
import { MessageFlag } from '@/im/client/wire/packets';
import { blockListOf } from '@/people/BlockList';
import { peopleOf } from '@/people/People';
import { banners } from '@/ui_kit/feedback/banners';
import { MessageBanner } from '@/ui_kit/feedback/MessageBanner';
import { PreviewText } from '@/ui_kit/richtext/PreviewText';
import { plainText } from '@/ui_kit/richtext/parseRichText';
import type { ImController } from './ImController';
import type { ImUsers } from './ImUsers';
import type { OpenChats } from './OpenChats';
import { openChannel } from './openChannel';
import { partnerOf } from './partnerOf';
import { previewText } from './previews';
import { isWithPerson, systemChannelOf } from './systemChannels';

const BANNER_DURATION_MS = 3000;
/** After a reconnect, the missed messages arrive in several batches, usually within this time. */
const DELIVERY_MS = 200;
const CHAT_LINK = 'quonapp://convo/chat?';

interface Sender {
  name: string;
  avatar: string;
}

interface Chats extends Pick<ImClient, 'conversations' | 'events' | 'messages'> {
  readonly users: ImUsers;
  readonly openChats: OpenChats;
  readonly areChatsClosed: boolean;
  readonly firstSync: ImController['firstSync'];
}

/** Announces messages that no open page shows: with a banner or, in the background, with a notification. */
export class MessageNotifier {
  /** New messages that `notifyNewest` hasn't looked at yet. */
  private readonly batches: (readonly MessageRecord[])[] = [];
  /** The message in the last banner. */
  private announced?: MessageRecord;

  constructor(
    private readonly services: Services,
    private readonly im: Chats,
  ) {
    im.events.newMessages.add('notifier', (messages, kind) => {
      // Don't announce missed messages to users who have just opened the app: they see the chat list anyway.
      if (kind === 'history' || (kind === 'catchUp' && !this.isAway)) return;
      this.notifyNewest(messages, kind === 'early').catch(services.reportError);
    });
  }

  /**
   * Removes the banner and the notification of a recalled message. If `isAnnounced` is true and the app is in
   * the background, a notification about the recall appears instead.
   */
  async onRecalled(message: MessageRecord, isAnnounced: boolean): Promise<void> {
    if (this.announced?.clientMsgNo === message.clientMsgNo) banners.dismiss('message');
    const shouldNotify = isAnnounced && this.canAnnounceRecall(message);
    const conversation = shouldNotify ? await this.im.conversations.getConversation(message) : undefined;
    if (conversation && !conversation.channel.mute) {
      const sender = await this.loadSender(conversation);
      if (sender) await this.showMessageNotification(message, sender.name, `[${t('messageRecalled')}]`);
    } else {
      await this.services.notifications.clear(`"${message.messageId}"`);
    }
  }

  /** Removes the chat's banner, which would cover the chat. */
  onChatOpened({ channelId }: ChannelKey): void {
    if (this.announced?.channelId === channelId) banners.dismiss('message');
  }

  /** Removes the chat's banner and notifications. */
  async onRead(channel: ChannelKey): Promise<void> {
    this.onChatOpened(channel);
    await this.services.notifications.clear(`${linkTo(channel)}&`);
  }

  async onAllRead(): Promise<void> {
    banners.dismiss('message');
    await this.services.notifications.clear(CHAT_LINK);
  }

  private canAnnounceRecall({ fromUid }: MessageRecord): boolean {
    const { currentUser, push } = this.services;
    const isOwn = fromUid === currentUser.profile.imUid;
    const isBlocked = blockListOf(this.services).includes(fromUid);
    return this.isAway && push.needsLocalNotifications && !isOwn && !isBlocked && !this.im.areChatsClosed;
  }

  /** Announces only the newest message that the user wants to be notified about. */
  private async notifyNewest(messages: readonly MessageRecord[], waitsForSync: boolean): Promise<void> {
    const { imUid } = this.services.currentUser.profile;
    const { signal } = this.services.currentUser.session;
    if (waitsForSync) await when(() => this.im.firstSync !== 'underway');
    if (signal.aborted) return;
    this.batches.push(messages);
    // There is room for only one banner, so wait for the other batches: they may contain a newer message.
    if (!this.isAway) await new Promise((resolve) => setTimeout(resolve, DELIVERY_MS));
    const newestFirst = this.batches
      .splice(0)
      .flat()
      .filter(({ extra, fromUid, flags }) => !extra.revoke && fromUid !== imUid && flags & MessageFlag.unread)
      .reverse()
      .sort((one, other) => other.timestamp - one.timestamp);
    // Check only the newest message of each chat, because there may be thousands of messages.
    const checkedChannels = new Set<string>();
    for (const message of newestFirst) {
      const channel = linkTo(message);
      if (checkedChannels.has(channel)) continue;
      checkedChannels.add(channel);
      const isAnnounced = await this.notifyNewMessage(message);
      if (isAnnounced) return;
    }
  }

  private async notifyNewMessage(message: MessageRecord): Promise<boolean> {
    const isFromSupport = message.channelId === systemAccounts.support;
    if (isFromSupport || this.im.areChatsClosed || this.isShown(message)) return false;
    const conversation = await this.im.conversations.getConversation(message);
    // The message may have been read on another device.
    if (!conversation?.unreadCount || conversation.channel.mute) return false;
    const sender = await this.loadSender(conversation);
    // Loading the sender's name can take a while, so check the message again.
    if (!sender || (await this.isReadOrRecalled(message))) return false;
    const preview = previewText(message.body);
    if (this.isAway) await this.showMessageNotification(message, sender.name, plainText(preview));
    else this.showBanner(message, sender, preview);
    return true;
  }

  private async isReadOrRecalled(message: MessageRecord): Promise<boolean> {
    const [conversation, stored] = await Promise.all([
      this.im.conversations.getConversation(message),
      this.im.messages.getWithClientMsgNo(message.clientMsgNo),
    ]);
    return !conversation?.unreadCount || stored?.extra.revoke === true;
  }

  private get isAway(): boolean {
    return !isAppVisible(this.services.device.lifecycle.state);
  }

  /**
   * Whether the user can see the chat: the app isn't in the background, and no other page covers the chat.
   */
  private isShown(message: MessageRecord): boolean {
    return !this.isAway && this.im.openChats.of(message).some(({ isCovered }) => !isCovered);
  }

  /**
   * Returns undefined if the user logs out in the meantime. The message must then not be shown, because it is
   * private.
   */
  private async loadSender({ channel }: ConversationItem): Promise<Sender | undefined> {
    const { signal } = this.services.currentUser.session;
    if (isWithPerson(channel)) await this.im.users.load([channel.channelId]);
    if (signal.aborted) return undefined;
    const { nickname, alias, avatar } = partnerOf(channel, peopleOf(this.services));
    const name = alias || nickname;
    if (name || channel.channelType !== ChannelType.group) return { name, avatar };
    // Fetch the group's name, because the phone doesn't know it yet when the first message arrives.
    const request = ImChannel.getInfo(channel.channelId, { unanswered: 'throw' });
    const info = await request.catch(() => undefined);
    if (signal.aborted) return undefined;
    return info ? { name: info.name, avatar: info.logo } : { name, avatar };
  }

  private showBanner(message: MessageRecord, { name, avatar }: Sender, preview: string): void {
    const { root } = this.services;
    if (banners.message || !root || root.showsSplashAd || this.isShown(message)) return;
    const onTap = () => {
      banners.dismiss('message');
      void openChannel(message);
    };
    const content = (
      <MessageBanner
        name={name}
        avatar={avatar}
        preview={<PreviewText text={preview} stickerSize={15} />}
        isNotice={systemChannelOf(message.channelId) !== undefined}
        onTap={onTap}
      />
    );
    this.announced = message;
    banners.show('message', { content, durationMs: BANNER_DURATION_MS });
  }

  private async showMessageNotification(
    { messageId, ...channel }: MessageRecord,
    title: string,
    body: string,
  ): Promise<void> {
    const { notifications, currentUser } = this.services;
    const link = `${linkTo(channel)}&to=${currentUser.profile.imUid}`;
    await notifications.show({
      id: notificationId(messageId),
      title: title || 'Quon',
      body,
      icon: `${import.meta.env.BASE_URL}app_icon.png`,
      payload: JSON.stringify({ link, messageId }),
    });
  }
}

const linkTo = ({ channelId, channelType }: ChannelKey) =>
  `${CHAT_LINK}imid=${channelId}&type=${channelType}`;

/**
 * Returns the same id for a message and its recall, so that the recall replaces the message's notification. Ids
 * have at most 31 bits.
 */
function notificationId(messageId: string): number {
  if (/^\d+$/.test(messageId)) return Number(BigInt.asUintN(31, BigInt(messageId)));
  return Math.floor(Math.random() * 100_000);
}
