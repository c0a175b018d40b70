import type { JsonObject } from '@bufbuild/protobuf';
import { isSystemAccount } from '@/api/client/systemAccounts';
import { ChannelType } from '@/api/schema/gen/im/v1/im_pb';
import {
  AlbumApplyContent,
  AlbumUnlockedContent,
  ExchangeContent,
  FlameContent,
  TextContent,
} from '@/im/contents';
import { ANYBODY, userIdOf } from '../accounts/users';
import { runInBackground } from '../runEvery';
import type { Collection } from '../storage/store';
import type { Stores } from '../stores';
import { replyTo } from './botReplies';
import { type Chats, newMessage } from './chats';
import type { MessageActions } from './messageActions';
import type { Message } from './messageLog';
import type { PhotoSwaps } from './photoSwaps';

const READING_TIME_MS = 600;
const MIN_TYPING_TIME_MS = 600;
const MAX_TYPING_TIME_MS = 2400;
const TYPING_TIME_PER_LETTER_MS = 40;
/** What demo users without an album send in a photo swap. */
const DEFAULT_PHOTO = 'seed/photos/espresso.jpg';

/** Demo users who read and answer messages, so that developers can try out chats with a single phone. */
export class Bots {
  /** Off by default, because tests expect only the messages that they send. */
  isOn = false;
  private readonly uids: Collection<object>;
  /** The timer for the demo user's next action in each room. */
  private readonly timers = new Map<string, NodeJS.Timeout>();

  constructor(
    private readonly chats: Chats,
    private readonly actions: MessageActions,
    private readonly swaps: PhotoSwaps,
    private readonly backend: Stores,
  ) {
    this.uids = backend.store.collection('im_bots');
    chats.listeners.push((message) => this.onMessage(message));
  }

  add(uid: string): void {
    this.uids.put(uid, {});
  }

  has(uid: string): boolean {
    return this.uids.has(uid);
  }

  stop(): void {
    this.isOn = false;
    for (const timer of this.timers.values()) clearTimeout(timer);
  }

  private onMessage(message: Message): void {
    if (!this.isOn || this.uids.has(message.from) || isSystemAccount(message.from)) return;
    const bot = this.botFor(message);
    if (bot) this.answer(message, bot);
  }

  /**
   * Returns the demo user who answers a message. In a group, the demo users take turns. A demo account that
   * somebody is using doesn't answer automatically.
   */
  private botFor(message: Message): string | undefined {
    const isIdle = (uid: string) => this.uids.has(uid) && this.chats.devices.of(uid).length === 0;
    const idle = this.chats.members(message).filter(isIdle);
    return idle.length > 0 ? idle[message.seq % idle.length] : undefined;
  }

  /** Schedules an answer. If another message arrives first, only the later message is answered. */
  private answer(message: Message, bot: string): void {
    const { from, room } = message;
    const isGroup = message.channelType === ChannelType.ChannelTypeGroup;
    const channel = isGroup ? message.to : from;
    const answer = this.chooseAnswer(message, bot);
    const typingTime = Math.min(
      MIN_TYPING_TIME_MS + JSON.stringify(answer).length * TYPING_TIME_PER_LETTER_MS,
      MAX_TYPING_TIME_MS,
    );
    this.schedule(room, READING_TIME_MS, () => {
      if (this.chats.log.stateOf(message.id)?.revokedBy) return;
      if (!isGroup) this.actions.markRead(bot, from, String(message.id));
      if (message.kind === FlameContent.type) this.actions.openSnap(bot, channel, String(message.id));
      this.schedule(room, typingTime, () => this.send(bot, channel, answer));
    });
  }

  private chooseAnswer(message: Message, bot: string): JsonObject {
    const turn = this.chats.log.messagesIn(message.room).filter(({ from }) => from === bot).length;
    const { users } = this.backend;
    const album = users.getExisting(userIdOf(bot)!).profile.privateAlbum;
    if (message.kind === ExchangeContent.type && this.swaps.canAnswer(swapIdOf(message), bot)) {
      const photo = album[turn % album.length] ?? DEFAULT_PHOTO;
      const exchange = { id: swapIdOf(message), url: this.backend.media.urlOf(photo, ANYBODY) };
      return { type: ExchangeContent.type, exchange };
    }
    // Demo users sometimes refuse to unlock their album.
    const unlocksAlbum = album.length > 0 && turn % 3 !== 2;
    if (message.kind === AlbumApplyContent.type && unlocksAlbum) return { type: AlbumUnlockedContent.type };
    const language = users.presence(userIdOf(message.from)!)?.language ?? 'zh';
    return { type: TextContent.type, text: { content: replyTo(message, turn, language) } };
  }

  private send(bot: string, channel: string, content: JsonObject): void {
    const owner = userIdOf(bot);
    const guest = userIdOf(channel);
    if (content.type === AlbumUnlockedContent.type && owner && guest)
      this.backend.relations.albumGrants.add(owner, guest);
    this.chats.send(bot, newMessage(channel, content));
  }

  private schedule(room: string, delay: number, action: () => void): void {
    clearTimeout(this.timers.get(room));
    this.timers.set(room, setTimeout(() => runInBackground(action), delay).unref());
  }
}

function swapIdOf({ content }: Message): string {
  const { exchange } = JSON.parse(content) as { exchange?: { id?: unknown } };
  return typeof exchange?.id === 'string' ? exchange.id : '';
}
