import { ChannelType } from '@/api/schema/gen/im/v1/im_pb';
import type { Collection, Store } from '../storage/store';

/** A message as it was sent. It never changes: what happens to it later is stored in its `MessageState`. */
export interface Message {
  /**
   * Message ids increase across all rooms. They stay below 2^53, because commands contain them as JSON
   * numbers.
   */
  id: number;
  room: string;
  /**
   * The message's sequence number in its room. Numbers start at 1 and have no gaps, because clients treat a
   * gap as a lost message.
   */
  seq: number;
  from: string;
  /** The uid of the receiver, or the id of the group. */
  to: string;
  channelType: ChannelType;
  /** An idempotency key from the sender's device: it stays the same when the message is sent again. */
  clientMsgNo: string;
  /** Unix time in seconds. */
  time: number;
  /** The `type` field of the content. */
  kind: number;
  /** The content as JSON, without the quoted message. */
  content: string;
  /** Id of the message that this one quotes. */
  quotes?: number;
  /** Bits of MessageFlag. */
  flags: number;
  /** Bits of MessageSetting. */
  setting: number;
  topic: string;
  /** Lifetime in seconds. 0 means no limit. */
  expire: number;
  /** If present, only these users may see the message. */
  visibles?: string[];
}

/** A message that isn't stored yet. */
export type Draft = Omit<Message, 'id' | 'seq'>;

/** A message with a list of `visibles` is meant only for these users and its sender. */
export const isMeantFor = (uid: string, { from, visibles }: Pick<Message, 'from' | 'visibles'>): boolean =>
  uid === from || !visibles || visibles.includes(uid);

/** Returns a message's channel for one user: the uid of the other user, or the id of the group. */
export const channelFor = (uid: string, { from, to, channelType }: Message): string =>
  uid === from || channelType === ChannelType.ChannelTypeGroup ? to : from;

/** What happened to a message after it was sent. */
export interface MessageState {
  id: number;
  room: string;
  /** Increases with every change, so that clients can fetch the changes that they missed. */
  version: number;
  revokedBy?: string;
  read?: boolean;
  /** The message was a snap (a picture that can be seen once), and its receiver has seen it. */
  flamed?: boolean;
  /** In a photo swap, the id of the message with the other photo. */
  peerId?: number;
}

/** All messages, by room. A room is a group or the chat between two people. */
export class MessageLog {
  private readonly messages: Collection<Message>;
  private readonly states: Collection<MessageState>;
  private readonly statesByRoom;
  private readonly rooms = new Map<string, Message[]>();
  /** The users with whom each user has a chat, by uid. */
  private readonly partners = new Map<string, Set<string>>();
  private readonly byClientMsgNo = new Map<string, Message>();
  private lastId = 100_000;
  private lastVersion = 0;

  constructor(store: Store) {
    this.messages = store.collection('im_messages');
    this.states = store.collection('im_marks');
    this.statesByRoom = this.states.indexBy((state) => state.room);
    for (const message of this.messages.values()) this.index(message);
    for (const state of this.states.values()) this.lastVersion = Math.max(this.lastVersion, state.version);
  }

  /** Stores a message with a new id and sequence number. */
  append(draft: Draft): Message {
    this.lastId += 1;
    const stored = { ...draft, id: this.lastId, seq: this.messagesIn(draft.room).length + 1 };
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

  getExisting(id: number): Message {
    return this.messages.getExisting(id);
  }

  /** Returns the stored message if the client has sent it before. */
  findSent(from: string, clientMsgNo: string): Message | undefined {
    return this.byClientMsgNo.get(clientMsgNoKey(from, clientMsgNo));
  }

  /** The messages of a room. The message with the sequence number n has the index n - 1. */
  messagesIn(room: string): readonly Message[] {
    return this.rooms.get(room) ?? [];
  }

  /** The uids with which this user has exchanged messages. */
  partnersOf(uid: string): Iterable<string> {
    return this.partners.get(uid) ?? [];
  }

  stateOf(id: number): MessageState | undefined {
    return this.states.get(id);
  }

  patchState(
    message: Message,
    changes: Partial<Omit<MessageState, 'id' | 'room' | 'version'>>,
  ): MessageState {
    this.lastVersion += 1;
    const before = this.stateOf(message.id) ?? { id: message.id, room: message.room };
    return this.states.put(message.id, { ...before, ...changes, version: this.lastVersion });
  }

  /** Returns the states in a room that are newer than this version, oldest first. */
  statesSince(room: string, version: number): MessageState[] {
    const changed = this.statesByRoom.of(room).filter((state) => state.version > version);
    return changed.sort((a, b) => a.version - b.version);
  }

  private index(message: Message): void {
    const room = this.rooms.get(message.room);
    if (room) room.push(message);
    else this.openRoom(message);
    this.byClientMsgNo.set(clientMsgNoKey(message.from, message.clientMsgNo), message);
    this.lastId = Math.max(this.lastId, message.id);
  }

  private openRoom(first: Message): void {
    this.rooms.set(first.room, [first]);
    if (first.channelType !== ChannelType.ChannelTypePerson) return;
    this.partners.set(first.from, new Set(this.partners.get(first.from)).add(first.to));
    this.partners.set(first.to, new Set(this.partners.get(first.to)).add(first.from));
  }
}

const clientMsgNoKey = (from: string, clientMsgNo: string) => `${from} ${clientMsgNo}`;
