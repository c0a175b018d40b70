import { randomUUID } from 'node:crypto';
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
import { type Draft, refusalOf, SendReason } from './rules';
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
    const draft = trueContent && this.draft(from, outgoing, trueContent);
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
  contentOf({ content, quotes }: Pick<Message, 'content' | 'quotes'>): string {
    const quoted = quotes && this.log.get(quotes);
    if (!quoted) return content;
    const { id, seq, from, kind, visibles } = quoted;
    const marks = this.log.marksOf(id);
    const isForAll = !visibles && kind !== FlameContent.type && kind !== ExchangeContent.type;
    const reply = {
      root_mid: '',
      message_id: String(id),
      message_seq: seq,
      from_uid: from,
      from_name: this.backend.users.get(userIdOf(from) ?? 0)?.profile.nickname ?? '',
      payload: isForAll && !marks?.revokedBy ? parseJsonMap(quoted.content) : { type: kind },
    };
    return stringify({ ...parseJsonMap(content), reply });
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
    const fleeting = draft.flags & MessageFlag.noPersist;
    const message = fleeting ? { ...draft, id: this.log.nextId(), seq: 0 } : this.log.append(draft);
    const payload = this.contentOf(message);
    for (const uid of this.members(message)) {
      if (!isMeantFor(uid, message)) continue;
      const packet = { ...recvPacket(message, uid), payload };
      for (const device of this.devices.of(uid)) if (device !== origin) device.deliver(packet);
    }
    if (fleeting) return message;
    // Later than the acknowledgement, so that whatever follows finds the sender knowing his message's id.
    queueMicrotask(() => {
      for (const follow of this.followers) follow(message);
    });
    return message;
  }
}

export const isMeantFor = (uid: string, { from, visibles }: Pick<Message, 'from' | 'visibles'>): boolean =>
  uid === from || !visibles || visibles.includes(uid);

/** What a person calls the channel of a message: the other person, or the group. */
export const channelFor = (uid: string, { from, to, channelType }: Message): string =>
  uid === from || channelType === ChannelType.ChannelTypeGroup ? to : from;

function recvPacket(message: Message, receiver: string): Omit<RecvPacket, 'payload'> {
  // A person's other devices show what he wrote, but don't count it as unread.
  const flags = receiver === message.from ? message.flags & ~MessageFlag.unread : message.flags;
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
