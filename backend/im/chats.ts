import { randomUUID } from 'node:crypto';
import type { JsonObject } from '@bufbuild/protobuf';
import { ChannelType } from '@/api/schema/gen/im/v1/im_pb';
import { MessageFlag, PacketType, type RecvPacket } from '@/im/client/wire/packets';
import { ExchangeContent, FlameContent } from '@/im/contents';
import { isJsonMap, parseJsonMap } from '@/im/contents/json';
import { stringify } from '@/im/contents/payload';
import { userIdOf } from '../accounts/users';
import type { Stores } from '../stores';
import { Commands } from './commands';
import { type Device, Devices } from './devices';
import { Groups } from './groups';
import { type Message, MessageLog } from './messageLog';
import { type Draft, isTooLong, refusalOf, SendReason } from './rules';
import { sentContent } from './sentContent';
import { Views } from './views';

export interface Outgoing {
  to: string;
  clientMsgNo: string;
  /** JSON text. */
  content: string;
  flags?: number;
  setting?: number;
  topic?: string;
  expire?: number;
  /** Seconds since 1970; now, unless it is old. */
  time?: number;
}

export const outgoing = (to: string, content: JsonObject): Outgoing => ({
  to,
  clientMsgNo: randomUUID(),
  content: JSON.stringify(content),
});

export interface Outcome {
  reasonCode: number;
  message?: Message;
}

/** The heart of the server: takes messages, numbers and keeps them, and hands them to their receivers. */
export class Chats {
  readonly log: MessageLog;
  readonly views: Views;
  readonly groups: Groups;
  readonly devices = new Devices();
  readonly commands: Commands;
  /** Called with every new message that was stored, after it went out. */
  readonly followers: ((message: Message) => void)[] = [];

  constructor(private readonly backend: Stores) {
    this.log = new MessageLog(backend.store);
    this.views = new Views(backend.store);
    this.groups = new Groups(backend.store);
    this.commands = new Commands(backend.store, this.devices);
  }

  /** A message from a user: checked first. `origin` is the device that wrote it. */
  send(from: string, outgoing: Outgoing, origin?: Device): Outcome {
    const sent = this.log.findSent(from, outgoing.clientMsgNo);
    if (sent) return { reasonCode: SendReason.accepted, message: sent };
    const content = parseJsonMap(outgoing.content);
    const trueContent = content && sentContent(this.backend, content);
    // What isn't stored would be gone without a trace once its reader has left the chat.
    const flags = (outgoing.flags ?? MessageFlag.unread) & ~MessageFlag.noPersist;
    const draft = trueContent && this.draft(from, { ...outgoing, flags }, trueContent);
    // Only the product writes in two languages: a person would say one thing to some and another to the rest.
    if (!draft || 'english' in trueContent) return { reasonCode: SendReason.againstPolicy };
    const refusal = refusalOf(draft, this.backend, this.log);
    if (refusal !== undefined) return { reasonCode: refusal };
    return { reasonCode: SendReason.accepted, message: this.publish(draft, origin) };
  }

  /** A message that needs no leave: from the system, or already checked. */
  post(from: string, outgoing: Outgoing): Message {
    const draft = this.draft(from, outgoing);
    if (!draft) throw new Error(`"${from}" can't write this to "${outgoing.to}"`);
    return this.publish(draft);
  }

  /** Whoever takes part in a message's room. */
  members({ from, to, channelType }: Pick<Message, 'from' | 'to' | 'channelType'>): string[] {
    if (channelType === ChannelType.ChannelTypeGroup) return this.groups.get(to)?.members ?? [];
    return [...new Set([from, to])];
  }

  /** The room behind a channel that a person names. Only the id counts: clients call every channel a person. */
  roomOf(uid: string, channelId: string): string {
    // For a group's outsider this is a room in which nobody ever speaks.
    return this.groups.get(channelId)?.members.includes(uid) ? channelId : [uid, channelId].sort().join('|');
  }

  /**
   * What a message says to its readers. The words that it quotes are added only here, from the message that said them:
   * nobody puts any into another's mouth, and what was recalled is gone from quotes, too.
   */
  contentOf(message: Pick<Message, 'content' | 'kind' | 'quotes'>): string {
    const quoted = message.quotes && this.log.get(message.quotes);
    if (!quoted) return wordsOf(message);
    const { id, seq, from, kind, visibles } = quoted;
    const marks = this.log.marksOf(id);
    const isForAll = !visibles && kind !== FlameContent.type && kind !== ExchangeContent.type;
    const reply = {
      root_mid: '',
      message_id: String(id),
      message_seq: seq,
      from_uid: from,
      from_name: this.backend.users.get(userIdOf(from) ?? 0)?.profile.nickname ?? '',
      payload: isForAll && !marks?.revokedBy ? parseJsonMap(wordsOf(quoted)) : { type: kind },
    };
    return stringify({ ...parseJsonMap(wordsOf(message)), reply });
  }

  /** Nobody has his own words to read, nor those of somebody whom he blocks and meets in a group. */
  flagsFor(uid: string, { from, flags }: Pick<Message, 'from' | 'flags'>): number {
    const { blocks } = this.backend.relations;
    const isNews = uid !== from && !blocks.has(userIdOf(uid) ?? 0, userIdOf(from) ?? 0);
    return isNews ? flags : flags & ~MessageFlag.unread;
  }

  private draft(
    from: string,
    outgoing: Outgoing,
    content = parseJsonMap(outgoing.content),
  ): Draft | undefined {
    const group = this.groups.get(outgoing.to);
    if (!Number.isInteger(content?.type) || (group && !group.members.includes(from))) return undefined;
    const room = this.roomOf(from, outgoing.to);
    const { reply, ...own } = content!;
    const quoted = isJsonMap(reply) ? this.log.get(String(reply.message_id)) : undefined;
    return {
      room,
      from,
      to: outgoing.to,
      channelType: group ? ChannelType.ChannelTypeGroup : ChannelType.ChannelTypePerson,
      clientMsgNo: outgoing.clientMsgNo || randomUUID(),
      time: outgoing.time ?? Math.floor(this.backend.now() / 1000),
      kind: Number(own.type),
      content: stringify(own),
      ...(quoted?.room === room && isMeantFor(from, quoted) && { quotes: quoted.id }),
      ...(Array.isArray(own.visibles) && { visibles: own.visibles.filter((uid) => typeof uid === 'string') }),
      flags: outgoing.flags ?? MessageFlag.unread,
      setting: outgoing.setting ?? 0,
      topic: outgoing.topic ?? '',
      expire: outgoing.expire ?? 0,
    };
  }

  private publish(draft: Draft, origin?: Device): Message {
    const message = this.log.append(draft);
    const payload = this.contentOf(message);
    for (const uid of this.members(message)) {
      if (!isMeantFor(uid, message)) continue;
      const packet = { ...recvPacket(message, this.flagsFor(uid, message)), payload };
      for (const device of this.devices.of(uid)) if (device !== origin) device.deliver(packet);
    }
    // Later than the acknowledgement, so that whatever follows finds the sender knowing his message's id.
    queueMicrotask(() => {
      for (const follow of this.followers) follow(message);
    });
    return message;
  }
}

/** Earlier versions took texts of any length, with which one could lock another out of all his chats. */
const wordsOf = (message: Pick<Message, 'content' | 'kind'>): string =>
  isTooLong(message) ? stringify({ type: message.kind }) : message.content;

export const isMeantFor = (uid: string, { from, visibles }: Pick<Message, 'from' | 'visibles'>): boolean =>
  uid === from || !visibles || visibles.includes(uid);

/** What a person calls the channel of a message: the other person, or the group. */
export const channelFor = (uid: string, { from, to, channelType }: Message): string =>
  uid === from || channelType === ChannelType.ChannelTypeGroup ? to : from;

function recvPacket(message: Message, flags: number): Omit<RecvPacket, 'payload'> {
  return {
    type: PacketType.recv,
    flags,
    setting: message.setting,
    msgKey: '',
    fromUID: message.from,
    channelId: message.to,
    channelType: message.channelType,
    expire: message.expire,
    clientMsgNo: message.clientMsgNo,
    messageId: String(message.id),
    messageSeq: message.seq,
    messageTime: message.time,
    topic: message.topic,
  };
}
