import { randomUUID } from 'node:crypto';
import type { JsonObject } from '@bufbuild/protobuf';
import { ChannelType } from '@/api/schema/gen/im/v1/im_pb';
import { MessageFlag, PacketType, type RecvPacket } from '@/im/client/wire/packets';
import { isJsonMap, type JsonMap, parseJsonMap } from '@/im/contents/json';
import { stringify } from '@/im/contents/payload';
import { userIdOf } from '../accounts/users';
import { SECOND } from '../clock';
import { runInBackground } from '../runEvery';
import type { Stores } from '../stores';
import { Commands } from './commands';
import { type Device, Devices } from './devices';
import { Groups } from './groups';
import { type Draft, isMeantFor, type Message, MessageLog } from './messageLog';
import { ReadableContents } from './readableContents';
import { refusalReason, SendReason } from './rules';
import { sanitizeContent } from './sanitizeContent';
import { Views } from './views';

export interface OutgoingMessage {
  to: string;
  clientMsgNo: string;
  /** The content as a JSON string. */
  content: string;
  flags?: number;
  setting?: number;
  topic?: string;
  expire?: number;
  /** Unix time in seconds. By default, the current time. */
  time?: number;
}

export const newMessage = (to: string, content: JsonObject): OutgoingMessage => ({
  to,
  clientMsgNo: randomUUID(),
  content: JSON.stringify(content),
});

export interface SendResult {
  reasonCode: number;
  message?: Message;
}

/** Stores messages and delivers them to their receivers. */
export class Chats {
  readonly log: MessageLog;
  readonly contents: ReadableContents;
  readonly views: Views;
  readonly groups: Groups;
  readonly devices = new Devices();
  readonly commands: Commands;
  /** Called for every new message after it was stored and delivered. */
  readonly listeners: ((message: Message) => void)[] = [];

  constructor(private readonly backend: Stores) {
    this.log = new MessageLog(backend.store);
    this.contents = new ReadableContents(this.log, backend.users);
    this.views = new Views(backend.store);
    this.groups = new Groups(backend.store);
    this.commands = new Commands(backend.store, this.devices, backend.now);
  }

  /** Sends a user's message if the rules allow it. `origin` is the sending device, which gets no copy. */
  send(from: string, outgoing: OutgoingMessage, origin?: Device): SendResult {
    const sent = this.log.findSent(from, outgoing.clientMsgNo);
    if (sent) return { reasonCode: SendReason.accepted, message: sent };
    const draft = this.createUserDraft(from, outgoing);
    if (!draft) return { reasonCode: SendReason.againstPolicy };
    const refusal = refusalReason(draft, this.backend, this.log);
    if (refusal !== undefined) return { reasonCode: refusal };
    return { reasonCode: SendReason.accepted, message: this.publish(draft, origin) };
  }

  /** Sends a generated message, for example from a system account. The rules for users don't apply. */
  sendUnchecked(from: string, outgoing: OutgoingMessage): Message {
    const content = parseJsonMap(outgoing.content);
    const draft = content && this.createDraft(from, outgoing, content);
    if (!draft) throw new Error(`"${from}" can't write this to "${outgoing.to}"`);
    return this.publish(draft);
  }

  /** The uids of all users in the message's chat, including the sender. */
  members({ from, to, channelType }: Pick<Message, 'from' | 'to' | 'channelType'>): string[] {
    if (channelType === ChannelType.ChannelTypeGroup) return this.groups.get(to)?.members ?? [];
    return [...new Set([from, to])];
  }

  /**
   * Returns the id of a chat's room. `channelId` is the other user's uid or the group's id. The channel type
   * is ignored, because clients also send the type "person" for groups.
   */
  roomOf(uid: string, channelId: string): string {
    // Users outside the group get the id of an empty room.
    return this.groups.get(channelId)?.members.includes(uid) ? channelId : [uid, channelId].sort().join('|');
  }

  /**
   * Returns a message's flags for one user. The user's own messages aren't marked as unread, and neither are
   * group messages from people whom the user blocks.
   */
  flagsFor(uid: string, { from, flags }: Pick<Message, 'from' | 'flags'>): number {
    const { blocks } = this.backend.relations;
    const countsAsUnread = uid !== from && !blocks.has(userIdOf(uid) ?? 0, userIdOf(from) ?? 0);
    return countsAsUnread ? flags : flags & ~MessageFlag.unread;
  }

  /** Returns undefined if the user may not send this content. */
  private createUserDraft(from: string, outgoing: OutgoingMessage): Draft | undefined {
    const content = parseJsonMap(outgoing.content);
    const cleanContent = content && sanitizeContent(this.backend, content);
    // Rejects messages in two languages, because a user could show each reader a different text. Only system
    // messages may have both.
    if (!cleanContent || 'english' in cleanContent) return undefined;
    // Ignores `noPersist`, because a message that isn't stored is lost when its reader leaves the chat.
    const flags = (outgoing.flags ?? MessageFlag.unread) & ~MessageFlag.noPersist;
    return this.createDraft(from, { ...outgoing, flags }, cleanContent);
  }

  /** Returns undefined if the content has no type, or if the sender isn't a member of the group. */
  private createDraft(from: string, outgoing: OutgoingMessage, content: JsonMap): Draft | undefined {
    const group = this.groups.get(outgoing.to);
    const isOutsider = group && !group.members.includes(from);
    if (!Number.isInteger(content.type) || isOutsider) return undefined;
    const room = this.roomOf(from, outgoing.to);
    const { reply, ...ownContent } = content;
    const { type, visibles } = ownContent;
    const quoted = isJsonMap(reply) ? this.log.get(String(reply.message_id)) : undefined;
    const mayQuote = quoted?.room === room && isMeantFor(from, quoted);
    return {
      room,
      from,
      to: outgoing.to,
      channelType: group ? ChannelType.ChannelTypeGroup : ChannelType.ChannelTypePerson,
      clientMsgNo: outgoing.clientMsgNo || randomUUID(),
      time: outgoing.time ?? Math.floor(this.backend.now() / SECOND),
      kind: Number(type),
      content: stringify(ownContent),
      quotes: mayQuote ? quoted.id : undefined,
      visibles: Array.isArray(visibles) ? visibles.filter((uid) => typeof uid === 'string') : undefined,
      flags: outgoing.flags ?? MessageFlag.unread,
      setting: outgoing.setting ?? 0,
      topic: outgoing.topic ?? '',
      expire: outgoing.expire ?? 0,
    };
  }

  private publish(draft: Draft, origin?: Device): Message {
    const message = this.log.append(draft);
    const payload = this.contents.of(message);
    for (const uid of this.members(message)) {
      if (!isMeantFor(uid, message)) continue;
      const packet = recvPacket(message, this.flagsFor(uid, message), payload);
      for (const device of this.devices.of(uid)) if (device !== origin) device.deliver(packet);
    }
    // Notifies the listeners only after this method has returned, so that the sender gets the message's id
    // first. The listeners may send commands that contain this id.
    queueMicrotask(() => {
      for (const listener of this.listeners) runInBackground(() => listener(message));
    });
    return message;
  }
}

function recvPacket(message: Message, flags: number, payload: string): RecvPacket {
  return {
    type: PacketType.recv,
    flags,
    setting: message.setting,
    msgKey: '',
    fromUID: message.from,
    // In a private chat, this is the receiver's own uid. The app replaces it with the sender's.
    channelId: message.to,
    channelType: message.channelType,
    expire: message.expire,
    clientMsgNo: message.clientMsgNo,
    messageId: String(message.id),
    messageSeq: message.seq,
    messageTime: message.time,
    topic: message.topic,
    payload,
  };
}
