import type { JsonObject } from '@bufbuild/protobuf';
import { ChannelType } from '@/api/schema/gen/im/v1/im_pb';
import {
  AlbumApplyContent,
  AlbumUnlockedContent,
  ExchangeContent,
  FlameContent,
  TextContent,
} from '@/im/contents';
import { userIdOf } from '../accounts/users';
import type { Collection } from '../storage/store';
import type { Stores } from '../stores';
import type { Actions } from './actions';
import { replyTo } from './botReplies';
import { type Chats, outgoing } from './chats';
import type { Message } from './messageLog';
import type { Swaps } from './swaps';

const READING_TIME = 600;
const SHORTEST_TYPING = 600;
const LONGEST_TYPING = 2400;
const TIME_PER_LETTER = 40;

/** Chat bots: people behind whom nobody sits read and answer, so that one window alone is lively. */
export class Bots {
  /** Off unless somebody switches it on: tests want to hear only what they said themselves. */
  isOn = false;
  private readonly uids: Collection<object>;
  /** What each chat's bot does next. */
  private readonly next = new Map<string, NodeJS.Timeout>();

  constructor(
    private readonly chats: Chats,
    private readonly actions: Actions,
    private readonly swaps: Swaps,
    private readonly backend: Stores,
  ) {
    this.uids = backend.store.collection('im_bots');
    chats.followers.push((message) => {
      if (!this.isOn || this.uids.has(message.from) || !userIdOf(message.from)) return;
      const bot = this.listenerOf(message);
      if (bot) this.answer(message, bot);
    });
  }

  add(uid: string): void {
    this.uids.put(uid, {});
  }

  has(uid: string): boolean {
    return this.uids.has(uid);
  }

  stop(): void {
    this.isOn = false;
    for (const timer of this.next.values()) clearTimeout(timer);
  }

  /** Whoever answers: the receiver, or one after the other in a group. Nobody speaks for an account in use. */
  private listenerOf(message: Message): string | undefined {
    const isIdle = (uid: string) => this.uids.has(uid) && this.chats.devices.of(uid).length === 0;
    const idle = this.chats.members(message).filter(isIdle);
    return idle[message.seq % idle.length];
  }

  /** Several messages in a row get one answer, after the last. */
  private answer(message: Message, bot: string): void {
    const { from, room } = message;
    const isGroup = message.channelType === ChannelType.ChannelTypeGroup;
    const channel = isGroup ? message.to : from;
    const answer = this.reactionTo(message, bot);
    const typingTime = Math.min(
      SHORTEST_TYPING + JSON.stringify(answer).length * TIME_PER_LETTER,
      LONGEST_TYPING,
    );
    this.later(room, READING_TIME, () => {
      if (!isGroup) this.actions.read(bot, from, String(message.id));
      if (message.kind === FlameContent.type) this.actions.flame(bot, channel, String(message.id));
      this.later(room, typingTime, () => this.say(bot, channel, answer));
    });
  }

  private reactionTo(message: Message, bot: string): JsonObject {
    const turn = this.chats.log.in(message.room).filter(({ from }) => from === bot).length;
    const { users } = this.backend;
    const album = users.get(userIdOf(bot)!)!.profile.privateAlbum;
    if (message.kind === ExchangeContent.type) {
      const { exchange } = JSON.parse(message.content) as { exchange?: { id?: unknown } };
      const id = String(exchange?.id);
      const url = this.backend.media.address(album[turn % album.length] ?? 'seed/photos/espresso.jpg', 0);
      if (this.swaps.canAnswer(id, bot).canSend) return { type: ExchangeContent.type, exchange: { id, url } };
    }
    if (message.kind === AlbumApplyContent.type && album.length > 0 && turn % 3 !== 2)
      return { type: AlbumUnlockedContent.type };
    const language = users.presence(userIdOf(message.from)!)?.language ?? 'zh';
    return { type: TextContent.type, text: { content: replyTo(message, turn, language) } };
  }

  private say(bot: string, channel: string, content: JsonObject): void {
    const [owner, guest] = [userIdOf(bot), userIdOf(channel)];
    if (content.type === AlbumUnlockedContent.type && owner && guest)
      this.backend.relations.albumGrants.add(owner, guest);
    this.chats.send(bot, outgoing(channel, content));
  }

  private later(room: string, delay: number, action: () => void): void {
    clearTimeout(this.next.get(room));
    this.next.set(room, setTimeout(action, delay).unref());
  }
}
