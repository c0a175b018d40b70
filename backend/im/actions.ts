import type { JsonObject } from '@bufbuild/protobuf';
import { ChannelType, CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { FlameContent } from '@/im/contents';
import { isOn } from '../accounts/switches';
import { minute, second } from '../clock';
import { failedPrecondition, notFound, permissionDenied } from '../gateway/errors';
import type { Stores } from '../stores';
import type { ChatFiles } from './chatFiles';
import { type Chats, channelFor } from './chats';
import { findPerson } from './findPerson';
import type { Message } from './messageLog';

const REVOKE_TIME = 2 * minute;

/** What people do with messages and conversations after they were sent, and who must hear of it. */
export class Actions {
  /** The sessions in which snaps were seen, by message. */
  private readonly flamers = new Map<number, string>();

  constructor(
    private readonly chats: Chats,
    private readonly files: ChatFiles,
    private readonly backend: Stores,
  ) {}

  /** Marks a received message and all before it as read, and tells the sender. */
  read(reader: string, channelId: string, messageId: string): void {
    const message = this.find(reader, channelId, messageId);
    if (message.from === reader || this.readsSecretly(reader, message.from)) return;
    if (this.markReadTo(message)) this.tell([message.from], message, CmdType.SyncMessageExtra);
  }

  revoke(sender: string, channelId: string, messageId: string): void {
    const message = this.find(sender, channelId, messageId);
    if (message.from !== sender)
      throw permissionDenied('只能撤回自己发送的消息', 'You can only recall your own messages');
    // A phone that missed the answer asks again, perhaps much later.
    if (this.chats.log.marksOf(message.id)?.revokedBy) return;
    if (this.backend.now() - message.time * second > REVOKE_TIME) {
      throw failedPrecondition(
        '发送超过2分钟的消息不能撤回',
        'Messages can only be recalled within 2 minutes',
      );
    }
    // The other one's photo has been seen by then: his can't be taken back for it.
    if (this.chats.log.marksOf(message.id)?.peerId !== undefined)
      throw failedPrecondition('已完成的交换不能撤回', 'Swapped photos can’t be recalled');
    this.withdraw(message);
    this.tell(this.chats.members(message), message, CmdType.MessageRevoke, { message_id: messageId });
  }

  /**
   * What the product wrote holds no longer. However old it is, nobody is disturbed for that, and a phone asks once for
   * all that is gone from a chat.
   */
  withdrawQuietly(messages: readonly Message[]): void {
    const standing = messages.filter(({ id }) => !this.chats.log.marksOf(id)?.revokedBy);
    for (const message of standing) this.withdraw(message);
    for (const message of new Map(standing.map((one) => [one.room, one])).values())
      this.tell(this.chats.members(message), message, CmdType.SyncMessageExtra);
  }

  /**
   * Somebody is about to see a burn-after-reading picture: from now on nobody gets it any more. The phone that asked
   * may ask again, as the answer can get lost; another one comes too late.
   */
  flame(reader: string, channelId: string, messageId: string, token = ''): void {
    const message = this.find(reader, channelId, messageId);
    if (message.from === reader || message.kind !== FlameContent.type) return;
    const { revokedBy, flamed } = this.chats.log.marksOf(message.id) ?? {};
    if (revokedBy) throw notFound('该消息已撤回', 'This message has been recalled');
    if (flamed) {
      if (this.flamers.get(message.id) === token) return;
      throw failedPrecondition('这张闪照已经看过了', 'This snap has already been viewed');
    }
    this.flamers.set(message.id, token);
    this.chats.log.mark(message, { flamed: true });
    this.files.forget(message);
    this.tell(this.chats.members(message), message, CmdType.MessageFlamed, { message_id: messageId });
  }

  /** Takes messages out of this person's history only. */
  deleteMessages(uid: string, channelId: string, messageIds: string[]): void {
    const messages = messageIds.map((id) => this.find(uid, channelId, id));
    for (const message of messages) this.chats.views.deleteMessage(uid, message.id);
    const message_ids = messages.map((message) => message.id);
    if (messages[0]) this.tell([uid], messages[0], CmdType.MessageDeleted, { message_ids });
  }

  clearHistory(uid: string, channelId: string, upTo: number): void {
    const { clearedTo } = this.chats.views.of(uid, channelId);
    const latest = Math.min(upTo, this.newestSeq(uid, channelId));
    this.chats.views.change(uid, channelId, { clearedTo: Math.max(clearedTo, latest) });
  }

  clearUnread(uid: string, channelId: string): void {
    const readTo = this.newestSeq(uid, channelId);
    if (this.chats.views.of(uid, channelId).readTo !== readTo) {
      this.chats.views.change(uid, channelId, { readTo });
    }
    const channel_type = this.chats.groups.get(channelId)
      ? ChannelType.ChannelTypeGroup
      : ChannelType.ChannelTypePerson;
    this.chats.commands.push(uid, CmdType.UnreadClear, { channel_id: channelId, channel_type });
  }

  /** Takes the conversation off the list until the next message. */
  removeConversation(uid: string, channelId: string): void {
    const newest = this.newestSeq(uid, channelId);
    this.chats.views.change(uid, channelId, { removedAt: newest, readTo: newest });
  }

  private withdraw(message: Message): void {
    this.chats.log.mark(message, { revokedBy: message.from });
    this.files.forget(message);
    const devices = this.chats.members(message).flatMap((uid) => this.chats.devices.of(uid));
    for (const device of devices) device.withdraw(String(message.id));
  }

  /** Goes back to the last one that was read before. Gives whether there was anything to mark. */
  private markReadTo(message: Message): boolean {
    const { log } = this.chats;
    const room = log.in(message.room);
    let marked = false;
    for (let seq = message.seq; seq > 0; seq--) {
      const earlier = room[seq - 1]!;
      if (earlier.from !== message.from) continue;
      if (log.marksOf(earlier.id)?.read) break;
      log.mark(earlier, { read: true });
      marked = true;
    }
    return marked;
  }

  private newestSeq(uid: string, channelId: string): number {
    return this.chats.log.in(this.chats.roomOf(uid, channelId)).length;
  }

  private find(uid: string, channelId: string, messageId: string): Message {
    const message = this.chats.log.get(messageId);
    if (message?.room !== this.chats.roomOf(uid, channelId)) {
      throw notFound('消息不存在', 'Message not found');
    }
    return message;
  }

  private readsSecretly(reader: string, sender: string): boolean {
    const { relations } = this.backend;
    const [from, to] = [findPerson(this.backend, reader), findPerson(this.backend, sender)];
    if (!from || !to) return false;
    if (relations.eitherBlocks(from.id, to.id)) return true;
    return (
      isOn(this.backend, from, 'disableReadReceiptForStranger') && !relations.follows.has(from.id, to.id)
    );
  }

  /** Each person knows the channel by his own name for it. */
  private tell(uids: string[], message: Message, cmd: CmdType, param: JsonObject = {}): void {
    for (const uid of uids) {
      const channel_id = channelFor(uid, message);
      this.chats.commands.push(uid, cmd, { channel_id, channel_type: message.channelType, ...param });
    }
  }
}
