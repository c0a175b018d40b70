import { when } from 'mobx';
import { ImChannel } from '@/api/client/im';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { isSeen } from '@/device/lifecycle';
import type { ImClient } from '@/im/client/ImClient';
import {
  type ChannelKey,
  ChannelType,
  type ConversationItem,
  type MessageRecord,
} from '@/im/client/store/records';
import { systemAccounts } from '@/im/client/systemAccounts';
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

const SHOWN_FOR = 3000;

interface Chats extends Pick<ImClient, 'conversations' | 'events'> {
  readonly users: ImUsers;
  readonly openChats: OpenChats;
  readonly areChatsClosed: boolean;
  readonly firstSync: ImController['firstSync'];
}

/** Tells the user of messages that no open page shows: over whatever is on the screen, or from the background. */
export class MessageNotifier {
  /** What the last banner told of. */
  private announced?: MessageRecord;

  constructor(
    private readonly services: Services,
    private readonly im: Chats,
  ) {
    im.events.newMessages.add('notifier', (messages, kind) => {
      // Whoever comes back finds them in his list.
      if (kind === 'live' || (kind === 'catchUp' && this.isAway))
        this.notifyNewest(messages).catch(services.reportError);
    });
  }

  /**
   * A notification of the message may still stand there. In the background one that `tells` of the recall takes its place,
   * unless the user hears nothing of that conversation.
   */
  async onRecalled(message: MessageRecord, tells: boolean): Promise<void> {
    if (this.announced?.clientMsgNo === message.clientMsgNo) banners.dismiss('message');
    const { currentUser, push, notifications } = this.services;
    const isOwn = message.fromUid === currentUser.profile.imUid;
    const isHeard =
      tells &&
      this.isAway &&
      push.needsLocalNotifications &&
      !isOwn &&
      !blockListOf(this.services).includes(message.fromUid) &&
      !this.im.areChatsClosed;
    const conversation = isHeard ? await this.im.conversations.getConversation(message) : undefined;
    if (!conversation || conversation.channel.mute) return notifications.clear(`"${message.messageId}"`);
    const { name } = await this.senderOf(conversation);
    await this.showMessageNotification(message, name, `[${t('messageRecalled')}]`);
  }

  /** The banner would lie over the chat that it tells of. */
  onChatOpened({ channelId }: ChannelKey): void {
    if (this.announced?.channelId === channelId) banners.dismiss('message');
  }

  /** What was read is no news any more, in the phone's list either. */
  async onRead(channel: ChannelKey): Promise<void> {
    this.onChatOpened(channel);
    await this.services.notifications.clear(`${linkTo(channel)}&`);
  }

  async onAllRead(): Promise<void> {
    banners.dismiss('message');
    await this.services.notifications.clear(CHAT_LINK);
  }

  /** One word about all that came at once: of the newest message that the user wants to hear of. */
  private async notifyNewest(messages: readonly MessageRecord[]): Promise<void> {
    const { imUid } = this.services.currentUser.profile;
    const { signal } = this.services.currentUser.session;
    // Until the first sync, the phone may not know which chats are muted.
    await when(() => this.im.firstSync !== 'underway');
    if (signal.aborted) return;
    const newestFirst = messages
      .filter(({ extra, fromUid, flags }) => !extra.revoke && fromUid !== imUid && flags & MessageFlag.unread)
      .reverse()
      .sort((one, other) => other.timestamp - one.timestamp);
    // A new phone gets thousands at once, and what holds for one of a conversation holds for all.
    const looked = new Set<string>();
    for (const message of newestFirst) {
      const channel = linkTo(message);
      if (!looked.has(channel) && (await this.notifyNewMessage(message))) return;
      looked.add(channel);
    }
  }

  private async notifyNewMessage(message: MessageRecord): Promise<boolean> {
    if (this.im.areChatsClosed || message.channelId === systemAccounts.support || this.isShown(message))
      return false;
    const conversation = await this.im.conversations.getConversation(message);
    // It may have been read on another phone.
    if (!conversation?.unreadCount || conversation.channel.mute) return false;
    const sender = await this.senderOf(conversation);
    const preview = previewText(message.body);
    if (this.isAway) await this.showMessageNotification(message, sender.name, plainText(preview));
    else this.showBanner(message, sender, preview);
    return true;
  }

  private get isAway(): boolean {
    return !isSeen(this.services.device.lifecycle.state);
  }

  /** Nobody sees a chat that was left open in the background, or under another page. */
  private isShown(message: MessageRecord): boolean {
    return !this.isAway && this.im.openChats.of(message).some(({ isCovered }) => !isCovered);
  }

  private async senderOf({ channel }: ConversationItem) {
    if (isWithPerson(channel)) await this.im.users.load([channel.channelId]);
    const { nickname, alias, avatar } = partnerOf(channel, peopleOf(this.services));
    const name = alias || nickname;
    // The first message of a group comes before its name.
    const isNameless = !name && channel.channelType === ChannelType.group;
    const info = isNameless && (await ImChannel.getInfo(channel.channelId, true).catch(() => undefined));
    return info ? { name: info.name, avatar: info.logo } : { name, avatar };
  }

  private showBanner(
    message: MessageRecord,
    { name, avatar }: Awaited<ReturnType<MessageNotifier['senderOf']>>,
    preview: string,
  ): void {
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
    banners.show('message', { content, durationMs: SHOWN_FOR });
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

const CHAT_LINK = 'quonapp://convo/chat?';

const linkTo = ({ channelId, channelType }: ChannelKey) =>
  `${CHAT_LINK}imid=${channelId}&type=${channelType}`;

/** Phones take 31 bits. */
function notificationId(messageId: string): number {
  if (/^\d+$/.test(messageId)) return Number(BigInt.asUintN(31, BigInt(messageId)));
  return Math.floor(Math.random() * 100_000);
}
