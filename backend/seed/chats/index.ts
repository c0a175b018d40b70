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
import type { Content } from './contents';
import { groups, type SeedGroup } from './groups';
import type { ChatMessage, SeedChat, SeedMessage } from './SeedChat';
import { systemChats } from './system';
import { pairChat, personChats } from './withPeople';

/** In seconds since 1970. The app doesn't show earlier times, so no demo message is older. */
const EARLIEST_TIME = 1_777_887_777;
const MINUTES_BETWEEN_MESSAGES = 2;
const MINUTES_BETWEEN_GROUP_MESSAGES = 3;

/** Creates the chats of the two demo accounts, which are the first people. All others become bots. */
export function seedChats(backend: Backend, people: readonly User[]): void {
  const seeder = new ChatSeeder(backend);
  const uidOf = (nickname?: string) => {
    const person = people.find(({ profile }) => profile.nickname === nickname);
    if (!person) throw new Error(`There is no user "${nickname}"`);
    return imUidOf(person.id);
  };
  const [first, second, ...bots] = people.map(({ id }) => imUidOf(id)) as [string, string];
  for (const uid of bots) backend.messenger.bots.add(uid);
  [first, second].forEach((owner, place) => {
    for (const chat of personChats) seeder.write(owner, uidOf(chat.with?.[place]), chat);
    for (const [channel, chat] of Object.entries(systemChats)) seeder.write(owner, channel, chat);
  });
  seeder.write(first, second, pairChat);
  for (const group of groups) seeder.writeGroup([first, second, ...group.members.map(uidOf)], group);
}

class ChatSeeder {
  private readonly chats: Chats;

  constructor(private readonly backend: Backend) {
    this.chats = backend.messenger.chats;
  }

  write(owner: string, partner: string, chat: SeedChat): void {
    const { minutesAgo, unread = 0, unseen = 0, messages, with: _, ...settings } = chat;
    const earlier: Message[] = [];
    let unansweredSwapId: string | undefined;
    for (const [index, chatMessage] of messages.entries()) {
      const { isMine, content: seedContent, ...state } = readMessage(chatMessage);
      const [from, to] = isMine ? [owner, partner] : [partner, owner];
      const content = this.resolve(seedContent);
      if (isExchange(content)) {
        const swapId = unansweredSwapId ?? this.backend.messenger.swaps.start(from, to);
        content.exchange.id = swapId;
        unansweredSwapId = unansweredSwapId ? undefined : swapId;
      }
      if (content.type === AlbumUnlockedContent.type)
        this.backend.relations.albumGrants.add(userIdOf(from)!, userIdOf(to)!);

      const laterMessages = messages.length - 1 - index;
      const age = minutesAgo + laterMessages * MINUTES_BETWEEN_MESSAGES;
      const message = this.post(from, to, content, age, earlier, state);
      const isRead = laterMessages >= (isMine ? unseen : unread);
      if (isRead) this.chats.log.patchState(message, { read: true });
    }
    this.chats.views.change(owner, partner, { readTo: messages.length - unread, ...settings });
    this.chats.views.change(partner, owner, { readTo: messages.length - unseen });
  }

  writeGroup(members: string[], { name, logo, minutesAgo, unread, messages }: SeedGroup): void {
    const id = `group-${randomUUID()}`;
    this.chats.groups.put({ id, name, logo: `${seedBucket}/photos/${logo}.jpg`, members });
    const earlier: Message[] = [];
    for (const [index, [sender, content, state]] of messages.entries()) {
      const laterMessages = messages.length - 1 - index;
      const age = minutesAgo + laterMessages * MINUTES_BETWEEN_GROUP_MESSAGES;
      this.post(members[sender]!, id, this.resolve(content), age, earlier, state);
    }
    for (const member of members) this.chats.views.change(member, id, { readTo: messages.length - unread });
  }

  private resolve(content: string | Content): JsonObject {
    if (typeof content === 'string') return textContent(content);
    return typeof content === 'function' ? content(this.backend) : structuredClone(content);
  }

  /** Sends a message that follows the `earlier` ones. */
  private post(
    from: string,
    to: string,
    content: JsonObject,
    minutesAgo: number,
    earlier: Message[],
    { quotes, isRecalled, isBurnt }: Omit<SeedMessage, 'content'> = {},
  ): Message {
    const time = Math.floor((this.backend.now() - minutesAgo * MINUTE) / SECOND);
    const quoted = quotes && earlier[earlier.length - quotes];
    const reply = quoted ? { reply: { message_id: String(quoted.id) } } : {};
    const outgoing = {
      to,
      content: JSON.stringify({ ...content, ...reply }),
      clientMsgNo: randomUUID(),
      time: Math.max(time, EARLIEST_TIME),
    };
    const message = this.chats.sendUnchecked(from, outgoing);
    if (isRecalled) this.chats.log.patchState(message, { revokedBy: from });
    if (isBurnt) this.chats.log.patchState(message, { flamed: true });
    earlier.push(message);
    return message;
  }
}

const isExchange = (content: JsonObject): content is { type: number; exchange: { id: string } } =>
  content.type === ExchangeContent.type;

function readMessage(message: ChatMessage): SeedMessage {
  if (typeof message === 'string') {
    const isMine = message.startsWith('> ');
    return { isMine, content: isMine ? message.slice(2) : message };
  }
  return isSeedMessage(message) ? message : { content: message };
}

const isSeedMessage = (message: Content | SeedMessage): message is SeedMessage =>
  typeof message === 'object' && 'content' in message;
