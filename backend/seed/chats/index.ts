import { randomUUID } from 'node:crypto';
import type { JsonObject } from '@bufbuild/protobuf';
import { imUidOf, type User, userIdOf } from '../../accounts/users';
import type { Backend } from '../../backend';
import { minute, second } from '../../clock';
import type { Chats } from '../../im/chats';
import type { Message } from '../../im/messageLog';
import { seedBucket } from '../../media/media';
import { type Content, text } from './contents';
import { groups, type SeedGroup } from './groups';
import type { ChatMessage, SeedChat, SeedMessage } from './SeedChat';
import { systemChats } from './system';
import { pairChat, personChats } from './withPeople';

/** The app doesn't show earlier times, so no demo message is older. */
const EARLIEST = 1_777_887_777;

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
    // Id of the swap that waits for an answer.
    let swap: string | undefined;
    messages.forEach((chatMessage, index) => {
      const { isMine, content: seedContent, ...state } = readMessage(chatMessage);
      const [from, to] = isMine ? [owner, partner] : [partner, owner];
      const content = this.resolve(seedContent);
      if (isExchange(content)) {
        content.exchange.id = swap ?? this.backend.messenger.swaps.start(from, to);
        swap = swap ? undefined : content.exchange.id;
      }
      if (content.type === 19) this.openAlbum(from, to);
      const age = minutesAgo + (messages.length - 1 - index) * 2;
      const message = this.post(from, to, content, age, earlier, state);
      const isRead = index < messages.length - (isMine ? unseen : unread);
      if (isRead) this.chats.log.patchState(message, { read: true });
    });
    this.chats.views.change(owner, partner, { readTo: messages.length - unread, ...settings });
    this.chats.views.change(partner, owner, { readTo: messages.length - unseen });
  }

  writeGroup(members: string[], { name, logo, minutesAgo, unread, messages }: SeedGroup): void {
    const id = `group-${randomUUID()}`;
    this.chats.groups.put({ id, name, logo: `${seedBucket}/photos/${logo}.jpg`, members });
    const earlier: Message[] = [];
    messages.forEach(([sender, content, state], index) => {
      const age = minutesAgo + (messages.length - 1 - index) * 3;
      this.post(members[sender]!, id, this.resolve(content), age, earlier, state);
    });
    for (const member of members) this.chats.views.change(member, id, { readTo: messages.length - unread });
  }

  private resolve(content: string | Content): JsonObject {
    if (typeof content === 'string') return text(content);
    return typeof content === 'function' ? content(this.backend) : structuredClone(content);
  }

  private openAlbum(from: string, to: string): void {
    this.backend.relations.albumGrants.add(userIdOf(from)!, userIdOf(to)!);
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
    const time = Math.max(Math.floor((this.backend.now() - minutesAgo * minute) / second), EARLIEST);
    const quoted = quotes && earlier[earlier.length - quotes];
    const reply = quoted ? { reply: { message_id: String(quoted.id) } } : {};
    const outgoing = {
      to,
      content: JSON.stringify({ ...content, ...reply }),
      clientMsgNo: randomUUID(),
      time,
    };
    const message = this.chats.sendUnchecked(from, outgoing);
    if (isRecalled) this.chats.log.patchState(message, { revokedBy: from });
    if (isBurnt) this.chats.log.patchState(message, { flamed: true });
    earlier.push(message);
    return message;
  }
}

const isExchange = (content: JsonObject): content is { type: 26; exchange: { id: string } } =>
  content.type === 26;

function readMessage(message: ChatMessage): SeedMessage {
  if (typeof message === 'string') {
    const isMine = message.startsWith('> ');
    return { isMine, content: isMine ? message.slice(2) : message };
  }
  const hasProperties = typeof message === 'object' && 'content' in message;
  return hasProperties ? (message as SeedMessage) : { content: message as Content };
}
