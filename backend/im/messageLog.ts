import { ChannelType } from '@/api/schema/gen/im/v1/im_pb';
import type { Collection, Store } from '../storage/store';

/** A message as it was sent. It never changes: what happens to it later stands in its marks. */
export interface Message {
  /** Rises over all rooms and stays below 2^53, because commands carry ids as plain numbers. */
  id: number;
  room: string;
  /** Counts the room's messages from 1 without gaps: clients take a missing number for a lost message. */
  seq: number;
  from: string;
  /** The channel as the sender named it: the other person, or the group. */
  to: string;
  channelType: ChannelType;
  /** The sender's own number for it, the same however often it is sent. */
  clientMsgNo: string;
  /** Seconds since 1970. */
  time: number;
  /** What kind of content it is, as in the content's "type". */
  kind: number;
  /** The content, as JSON text, without the message that it quotes. */
  content: string;
  /** The id of the message that this one answers. */
  quotes?: number;
  /** Bits of MessageFlag. */
  flags: number;
  /** Bits of MessageSetting. */
  setting: number;
  topic: string;
  /** Seconds that it may live; 0 means for ever. */
  expire: number;
  /** Only these people may see it. */
  visibles?: string[];
}

/** What happened to a message after it was sent. */
export interface Marks {
  id: number;
  room: string;
  /** Rises with every change, so that clients can ask for what they missed. */
  version: number;
  revokedBy?: string;
  read?: boolean;
  /** A burn-after-reading picture that was seen. */
  flamed?: boolean;
  /** The other half of a photo swap. */
  peerId?: number;
}

/** Every message, in rooms. A room is what both people of a person chat share, or a group. */
export class MessageLog {
  private readonly messages: Collection<Message>;
  private readonly marks: Collection<Marks>;
  private readonly marksByRoom;
  private readonly rooms = new Map<string, Message[]>();
  private readonly partners = new Map<string, Set<string>>();
  private readonly sent = new Map<string, Message>();
  private lastId = 100_000;
  private lastVersion = 0;

  constructor(store: Store) {
    this.messages = store.collection('im_messages');
    this.marks = store.collection('im_marks');
    this.marksByRoom = this.marks.groupBy((marks) => marks.room);
    for (const message of this.messages.values()) this.index(message);
    for (const marks of this.marks.values()) this.lastVersion = Math.max(this.lastVersion, marks.version);
  }

  /** Numbers and stores a message. When this returns, a crash can't lose it any more. */
  append(message: Omit<Message, 'id' | 'seq'>): Message {
    this.lastId += 1;
    const stored = { ...message, id: this.lastId, seq: this.in(message.room).length + 1 };
    this.messages.put(stored.id, stored);
    this.index(stored);
    return stored;
  }

  all(): Iterable<Message> {
    return this.messages.values();
  }

  get(id: number | string): Message | undefined {
    return this.messages.get(id);
  }

  /** What this sender stored earlier under this number. */
  findSent(from: string, clientMsgNo: string): Message | undefined {
    return this.sent.get(sendKey(from, clientMsgNo));
  }

  /** The room's messages; the one with number n stands at n - 1. */
  in(room: string): readonly Message[] {
    return this.rooms.get(room) ?? [];
  }

  /** Everybody with whom this person has exchanged a message. */
  partnersOf(uid: string): Iterable<string> {
    return this.partners.get(uid) ?? [];
  }

  marksOf(id: number): Marks | undefined {
    return this.marks.get(id);
  }

  mark(message: Message, changes: Partial<Omit<Marks, 'id' | 'room' | 'version'>>): Marks {
    this.lastVersion += 1;
    const before = this.marksOf(message.id) ?? { id: message.id, room: message.room };
    return this.marks.put(message.id, { ...before, ...changes, version: this.lastVersion });
  }

  /** The room's marks that changed after a version, in the order of their changes. */
  marksSince(room: string, version: number): Marks[] {
    const changed = this.marksByRoom.of(room).filter((marks) => marks.version > version);
    return changed.sort((a, b) => a.version - b.version);
  }

  private index(message: Message): void {
    const room = this.rooms.get(message.room);
    if (room) room.push(message);
    else this.openRoom(message);
    this.sent.set(sendKey(message.from, message.clientMsgNo), message);
    this.lastId = Math.max(this.lastId, message.id);
  }

  private openRoom(first: Message): void {
    this.rooms.set(first.room, [first]);
    if (first.channelType !== ChannelType.ChannelTypePerson) return;
    this.partners.set(first.from, new Set(this.partners.get(first.from)).add(first.to));
    this.partners.set(first.to, new Set(this.partners.get(first.to)).add(first.from));
  }
}

const sendKey = (from: string, clientMsgNo: string) => `${from} ${clientMsgNo}`;
