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
import type { Line, Said, SeedChat } from './SeedChat';
import { systemChats } from './system';
import { pairChat, personChats } from './withPeople';

/** Clients show no times before this one, so seeded messages are never older. */
const EARLIEST = 1_777_887_777;

/** Fills the lists of the demo accounts, who stand first among the people, and brings the others to life. */
export function seedChats(backend: Backend, people: readonly User[]): void {
  const seeder = new ChatSeeder(backend);
  const uidOf = (nickname?: string) => {
    const person = people.find(({ profile }) => profile.nickname === nickname);
    if (!person) throw new Error(`Nobody is called "${nickname}"`);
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
    const { minutesAgo, unread = 0, unseen = 0, lines, with: _, ...settings } = chat;
    const said: Message[] = [];
    // The offer that waits for its answer.
    let swap: string | undefined;
    lines.forEach((line, index) => {
      const { isMine, says, ...fate } = readLine(line);
      const [from, to] = isMine ? [owner, partner] : [partner, owner];
      const content = this.contentOf(says);
      if (isExchange(content)) {
        content.exchange.id = swap ?? this.backend.messenger.swaps.start(from, to);
        swap = swap ? undefined : content.exchange.id;
      }
      if (content.type === 19) this.openAlbum(from, to);
      const message = this.post(from, to, content, minutesAgo + (lines.length - 1 - index) * 2, said, fate);
      const isSeen = index < lines.length - (isMine ? unseen : unread);
      if (isSeen) this.chats.log.patchState(message, { read: true });
    });
    this.chats.views.change(owner, partner, { readTo: lines.length - unread, ...settings });
    this.chats.views.change(partner, owner, { readTo: lines.length - unseen });
  }

  writeGroup(members: string[], { name, logo, minutesAgo, unread, lines }: SeedGroup): void {
    const id = `group-${randomUUID()}`;
    this.chats.groups.put({ id, name, logo: `${seedBucket}/photos/${logo}.jpg`, members });
    const said: Message[] = [];
    lines.forEach(([writer, says, fate], index) => {
      const age = minutesAgo + (lines.length - 1 - index) * 3;
      this.post(members[writer]!, id, this.contentOf(says), age, said, fate);
    });
    for (const member of members) this.chats.views.change(member, id, { readTo: lines.length - unread });
  }

  private contentOf(says: string | Content): JsonObject {
    if (typeof says === 'string') return text(says);
    return typeof says === 'function' ? says(this.backend) : structuredClone(says);
  }

  private openAlbum(from: string, to: string): void {
    this.backend.relations.albumGrants.add(userIdOf(from)!, userIdOf(to)!);
  }

  /** Writes the next line after those that were `said`. */
  private post(
    from: string,
    to: string,
    content: JsonObject,
    minutesAgo: number,
    said: Message[],
    { quotes, isRecalled, isBurnt }: Omit<Said, 'says'> = {},
  ): Message {
    const time = Math.max(Math.floor((this.backend.now() - minutesAgo * minute) / second), EARLIEST);
    const quoted = quotes && said[said.length - quotes];
    const reply = quoted ? { reply: { message_id: String(quoted.id) } } : {};
    const outgoing = {
      to,
      content: JSON.stringify({ ...content, ...reply }),
      clientMsgNo: randomUUID(),
      time,
    };
    const message = this.chats.post(from, outgoing);
    if (isRecalled) this.chats.log.patchState(message, { revokedBy: from });
    if (isBurnt) this.chats.log.patchState(message, { flamed: true });
    said.push(message);
    return message;
  }
}

const isExchange = (content: JsonObject): content is { type: 26; exchange: { id: string } } =>
  content.type === 26;

function readLine(line: Line): Said {
  if (typeof line === 'string') {
    const isMine = line.startsWith('> ');
    return { isMine, says: isMine ? line.slice(2) : line };
  }
  return typeof line === 'object' && 'says' in line ? (line as Said) : { says: line as Content };
}
