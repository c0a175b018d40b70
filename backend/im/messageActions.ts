import type { JsonObject } from '@bufbuild/protobuf';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { FlameContent } from '@/im/contents';
import { isSettingOn } from '../accounts/switches';
import { MINUTE, SECOND } from '../clock';
import { failedPrecondition, notFound, permissionDenied } from '../gateway/errors';
import type { Stores } from '../stores';
import type { ChatFiles } from './chatFiles';
import type { Chats } from './chats';
import { findUser } from './findUser';
import { channelFor, type Message } from './messageLog';

const REVOKE_PERIOD_MS = 2 * MINUTE;

/**
 * What users can do with sent messages. Notifies all affected devices. In the protocol, a snap (a picture that
 * can be seen once) is called a flame.
 */
export class MessageActions {
  /**
   * Maps the message id of each opened snap to the token of the session that opened it. This isn't stored,
   * because a device only repeats a request within seconds.
   */
  private readonly snapViewers = new Map<number, string>();

  constructor(
    private readonly chats: Chats,
    private readonly files: ChatFiles,
    private readonly backend: Stores,
  ) {}

  /** Marks a received message and all earlier ones as read, and notifies the sender. */
  markRead(reader: string, channelId: string, messageId: string): void {
    const message = this.find(reader, channelId, messageId);
    if (message.from === reader || this.hidesReadReceipt(reader, message.from)) return;
    if (this.markReadTo(message)) this.notify([message.from], message, CmdType.SyncMessageExtra);
  }

  /** Recalls a user's own message, if that is still allowed. */
  recall(sender: string, channelId: string, messageId: string): void {
    const message = this.find(sender, channelId, messageId);
    if (message.from !== sender)
      throw permissionDenied('只能撤回自己发送的消息', 'You can only recall your own messages');
    // The app repeats the request if the response got lost. The repeated request must succeed, even after the
    // time limit.
    const { revokedBy, peerId } = this.chats.log.stateOf(message.id) ?? {};
    if (revokedBy) return;
    if (this.backend.now() - message.time * SECOND > REVOKE_PERIOD_MS) {
      throw failedPrecondition(
        '发送超过2分钟的消息不能撤回',
        'Messages can only be recalled within 2 minutes',
      );
    }
    // The other user has already seen this photo in a swap, so it can't be recalled.
    if (peerId !== undefined)
      throw failedPrecondition('已完成的交换不能撤回', 'Swapped photos can’t be recalled');
    this.markRecalled(message);
    this.notify(this.chats.members(message), message, CmdType.MessageRevoke, { message_id: messageId });
  }

  /**
   * Recalls messages of any age. The app shows a note in place of a user's message, and nothing in place of a
   * system message. Sends only one command for each chat, because each command makes the devices reload all
   * changes of the chat.
   */
  recallAll(messages: readonly Message[]): void {
    const visible = messages.filter(({ id }) => !this.chats.log.stateOf(id)?.revokedBy);
    for (const message of visible) this.markRecalled(message);
    const messageByRoom = new Map(visible.map((message) => [message.room, message]));
    for (const message of messageByRoom.values())
      this.notify(this.chats.members(message), message, CmdType.SyncMessageExtra);
  }

  /**
   * Marks a snap as seen, and deletes its file. The same device may repeat the request, because the response
   * can get lost. Other devices get an error.
   */
  openSnap(reader: string, channelId: string, messageId: string, token = ''): void {
    const message = this.find(reader, channelId, messageId);
    if (message.from === reader || message.kind !== FlameContent.type) return;
    const { revokedBy, flamed } = this.chats.log.stateOf(message.id) ?? {};
    if (revokedBy) throw notFound('该消息已撤回', 'This message has been recalled');
    if (flamed) {
      if (this.snapViewers.get(message.id) === token) return;
      throw failedPrecondition('这张闪照已经看过了', 'This snap has already been viewed');
    }
    this.snapViewers.set(message.id, token);
    this.chats.log.patchState(message, { flamed: true });
    this.files.removeFilesOf(message);
    this.notify(this.chats.members(message), message, CmdType.MessageFlamed, { message_id: messageId });
  }

  /** Deletes messages from this user's history only. */
  deleteMessages(uid: string, channelId: string, messageIds: string[]): void {
    const messages = messageIds.map((id) => this.find(uid, channelId, id));
    for (const message of messages) this.chats.views.deleteMessage(uid, message.id);
    const message_ids = messages.map((message) => message.id);
    if (messages[0]) this.notify([uid], messages[0], CmdType.MessageDeleted, { message_ids });
  }

  /** Recalls a message, deletes its files, and removes it from the queues of offline devices. */
  private markRecalled(message: Message): void {
    this.chats.log.patchState(message, { revokedBy: message.from });
    this.files.removeFilesOf(message);
    const devices = this.chats.members(message).flatMap((uid) => this.chats.devices.of(uid));
    for (const device of devices) device.removeRecalled(String(message.id));
  }

  /** Marks a message and the unread ones before it as read. Returns false if the message was already read. */
  private markReadTo(message: Message): boolean {
    const { log } = this.chats;
    const room = log.messagesIn(message.room);
    let marked = false;
    for (let seq = message.seq; seq > 0; seq--) {
      const earlier = room[seq - 1]!;
      if (earlier.from !== message.from) continue;
      if (log.stateOf(earlier.id)?.read) break;
      log.patchState(earlier, { read: true });
      marked = true;
    }
    return marked;
  }

  /** Finds a message in one of the user's chats. Users can't access messages in other chats. */
  private find(uid: string, channelId: string, messageId: string): Message {
    const message = this.chats.log.get(messageId);
    if (message?.room !== this.chats.roomOf(uid, channelId)) {
      throw notFound('消息不存在', 'Message not found');
    }
    return message;
  }

  /** Whether the reader's settings or a block prevent the sender from getting a read receipt. */
  private hidesReadReceipt(readerUid: string, senderUid: string): boolean {
    const { relations } = this.backend;
    const reader = findUser(this.backend, readerUid);
    const sender = findUser(this.backend, senderUid);
    if (!reader || !sender) return false;
    if (relations.eitherBlocks(reader.id, sender.id)) return true;
    return (
      isSettingOn(this.backend, reader, 'disableReadReceiptForStranger') &&
      !relations.follows.has(reader.id, sender.id)
    );
  }

  /**
   * Sends a command about a message. In a chat between two users, the channel id is the uid of the other
   * user, so each user gets a different one.
   */
  private notify(uids: string[], message: Message, cmd: CmdType, param: JsonObject = {}): void {
    for (const uid of uids) {
      const channel_id = channelFor(uid, message);
      this.chats.commands.send(uid, cmd, { channel_id, channel_type: message.channelType, ...param });
    }
  }
}
