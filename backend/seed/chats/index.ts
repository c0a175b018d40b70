/*
 * Turns the chat data into messages in the messenger's log. Each chat becomes a list of drafts
 * with uids. `sendAll` then resolves their content, links quotes and photo swaps, and sends them
 * from oldest to newest. Read marks follow at the end, because they're set on messages that were
 * sent. The posts, users and places that cards link to must exist before `seedChats` runs.
 */
import { randomUUID } from 'node:crypto';
import type { JsonObject } from '@bufbuild/protobuf';
import { AlbumUnlockedContent, ExchangeContent } from '@/im/contents';
import { imUidOf, type User, userIdOf } from '../../accounts/users';
import type { Backend } from '../../backend';
import { MINUTE, SECOND } from '../../clock';
import type { Chats } from '../../im/chats';
import type { Message } from '../../im/messageLog';
import { textContent } from '../../im/textContent';
import { seedBucket } from '../../media/media';
import { userNamed } from '../userNamed';
import type { Content } from './contents';
import { groups, type SeedGroup } from './groups';
import type { MessageDetails, SeedChat } from './SeedChat';
import { systemChats } from './system';
import { pairChat, personChats } from './withPeople';

/** Unix time in seconds. The app doesn't show earlier times, so no demo message is older. */
const EARLIEST_TIME = 1_777_887_777;
const MINUTES_BETWEEN_MESSAGES = 2;
const MINUTES_BETWEEN_GROUP_MESSAGES = 3;

/**
 * Creates chats for the first two people, who are the demo accounts. The other people become bots, which
 * answer messages automatically.
 */
export function seedChats(backend: Backend, people: readonly User[]): void {
  const seeder = new ChatSeeder(backend);
  const uidOf = (nickname: string) => imUidOf(userNamed(backend, nickname).id);
  const uids = people.map(({ id }) => imUidOf(id));
  const demoAccounts = uids.slice(0, 2);
  for (const uid of uids.slice(2)) backend.messenger.bots.add(uid);
  for (const [index, owner] of demoAccounts.entries()) {
    for (const chat of personChats) seeder.writeChat(owner, uidOf(chat.partners[index]!), chat);
    for (const [channel, chat] of Object.entries(systemChats)) seeder.writeChat(owner, channel, chat);
  }
  // Written once, outside the loop, because `writeChat` sets the views of both sides. Inside the
  // loop, the two accounts would get each message twice.
  seeder.writeChat(demoAccounts[0]!, demoAccounts[1]!, pairChat);
  for (const group of groups) seeder.writeGroup(group, uidOf);
}

/** A message with the uids of its sender and of its receiver or group. */
interface Draft extends MessageDetails {
  from: string;
  to: string;
  content: Content;
}

class ChatSeeder {
  private readonly chats: Chats;

  constructor(private readonly backend: Backend) {
    this.chats = backend.messenger.chats;
  }

  writeChat(owner: string, partner: string, chat: SeedChat): void {
    const { minutesAgo, unread = 0, unreadByPartner = 0, stick = false, mute = false, messages } = chat;
    const drafts = messages.map(({ isMine, ...message }) => {
      const [from, to] = isMine ? [owner, partner] : [partner, owner];
      return { ...message, from, to };
    });
    const sent = this.sendAll(drafts, minutesAgo, MINUTES_BETWEEN_MESSAGES);

    // Counts from the start of the chat and includes the messages of both sides: with 6 messages
    // and 2 unread, those at index 0 to 3 are read.
    const readByOwner = messages.length - unread;
    const readByPartner = messages.length - unreadByPartner;
    for (const [index, message] of sent.entries()) {
      const readByReceiver = message.from === owner ? readByPartner : readByOwner;
      if (index < readByReceiver) this.chats.log.patchState(message, { read: true });
    }
    // `stick` and `mute` belong to the owner's view only, so the partner's view doesn't get them.
    this.chats.views.change(owner, partner, { readTo: readByOwner, stick, mute });
    this.chats.views.change(partner, owner, { readTo: readByPartner });
  }

  writeGroup(group: SeedGroup, uidOf: (nickname: string) => string): void {
    const { name, logo, minutesAgo, unread, messages } = group;
    const id = `group-${randomUUID()}`;
    const members = group.members.map(uidOf);
    this.chats.groups.put({ id, name, logo: `${seedBucket}/photos/${logo}.jpg`, members });
    const drafts = messages.map(([sender, content, details]) => ({
      ...details,
      from: uidOf(sender),
      to: id,
      content,
    }));
    this.sendAll(drafts, minutesAgo, MINUTES_BETWEEN_GROUP_MESSAGES);
    for (const member of members) this.chats.views.change(member, id, { readTo: messages.length - unread });
  }

  /** Sends a chat's messages with regular timestamps. The last message is `minutesAgo` minutes old. */
  private sendAll(drafts: Draft[], minutesAgo: number, minutesBetween: number): Message[] {
    // Runs parallel to `drafts`: both have the same message at the same index. The search for a
    // quoted message relies on this.
    const sent: Message[] = [];
    /** The id of the latest offer to swap photos. The next answer belongs to this offer. */
    let swapId = '';
    for (const [index, draft] of drafts.entries()) {
      const content = this.resolve(draft.content);
      if (draft.quotes) {
        // Compares the drafts, because the resolved contents can be copies. With `===`, a quoted
        // photo or card must be the very same object or function, not a second one with equal
        // values. If a text occurs twice, the first one is quoted.
        const quoted = sent.find((_, earlier) => drafts[earlier]!.content === draft.quotes);
        if (!quoted) throw new Error(`No earlier message has the content "${draft.quotes}"`);
        content.reply = { message_id: String(quoted.id) };
      }
      if (isExchange(content)) {
        // An offer starts a swap, and the answer reuses its id, so the offer must come earlier in
        // the same chat.
        if (!draft.answersSwap) swapId = this.backend.messenger.swaps.start(draft.from, draft.to);
        content.exchange.id = swapId;
      }
      // With 3 messages, 2 minutes between them and a last age of 10, the ages are 14, 12 and 10
      // minutes.
      const laterMessages = drafts.length - 1 - index;
      sent.push(this.send(draft, content, minutesAgo + laterMessages * minutesBetween));
    }
    return sent;
  }

  /**
   * `sendAll` writes reply and swap ids into the result. Without the clone, they would end up in
   * the seed data, which the chats of both demo accounts use.
   */
  private resolve(content: Content): JsonObject {
    if (typeof content === 'string') return textContent(content);
    return typeof content === 'function' ? content(this.backend) : structuredClone(content);
  }

  private send({ from, to, isRecalled, isOpened }: Draft, content: JsonObject, minutesAgo: number): Message {
    // Rounded down to whole seconds. Messages from before `EARLIEST_TIME` all get that same time,
    // so their times no longer tell their order.
    const time = Math.floor((this.backend.now() - minutesAgo * MINUTE) / SECOND);
    const message = this.chats.sendUnchecked(from, {
      to,
      content: JSON.stringify(content),
      clientMsgNo: randomUUID(),
      time: Math.max(time, EARLIEST_TIME),
    });
    if (isRecalled) this.chats.log.patchState(message, { revokedBy: from });
    if (isOpened) this.chats.log.patchState(message, { flamed: true });
    // The grant goes from the sender to the receiver, and both must be users, so this content
    // doesn't belong in a group or system chat.
    if (content.type === AlbumUnlockedContent.type)
      this.backend.relations.albumGrants.add(userIdOf(from)!, userIdOf(to)!);
    return message;
  }
}

/**
 * Checks only the type. The `id` that the return type promises is missing until `sendAll` sets it.
 */
const isExchange = (content: JsonObject): content is { type: number; exchange: { id: string } } =>
  content.type === ExchangeContent.type;
