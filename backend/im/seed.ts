/*
 * Writes sample chats into the messenger for the first two people of the list, who own those
 * chats, and registers everybody after them as characters. Notices are derived from the follows,
 * likes and comments that the back end already holds, so that data has to be there first. The
 * scripted chats come from the seed texts, and the group is written last. One private step posts
 * all messages: it turns an age in minutes into a time in whole seconds. Read marks and read
 * positions are set separately, after the posting.
 */
import { randomUUID } from 'node:crypto';
import type { JsonObject } from '@bufbuild/protobuf';
import type { Backend } from '../backend';
import { minute, second } from '../clock';
import { imUidOf, type User } from '../users';
import type { Chats } from './chats';
import type { Message } from './messageLog';
import { groupChat, type Line, pairChat, personChats, type SeedChat, systemChats } from './seedTexts';
import type { SystemChannel } from './systemChannels';

/** Clients show no times before this one, so seeded messages are never older. */
const EARLIEST = 1_777_887_777;

/** Of each kind. */
const UNREAD_NOTICES = 3;

/** Fills the lists of the demo accounts, who stand first among the people, and brings the others to life. */
export function seedChats(backend: Backend, people: readonly User[]): void {
  const seeder = new ChatSeeder(backend);
  // Takes the first person with this nickname and throws if there is none, so the names in the
  // seed texts must match the people exactly.
  const uidOf = (nickname?: string) =>
    imUidOf(people.find((person) => person.profile.nickname === nickname)!.id);
  const uids = people.map((person) => imUidOf(person.id));
  const owners = uids.slice(0, 2);
  const characters = uids.slice(2);
  for (const uid of characters) backend.messenger.characters.add(uid);

  for (const owner of people.slice(0, 2)) seeder.writeNotices(owner);
  // `place` is 0 or 1 and picks the owner's own partner from `with`, so the two owners get the
  // same lines from different people.
  owners.forEach((owner, place) => {
    for (const chat of personChats) seeder.write(owner, uidOf(chat.with?.[place]), chat);
    for (const [channel, chat] of Object.entries(systemChats)) seeder.write(owner, channel, chat);
  });
  // Written once, with the first owner as the one whose lines begin with ">". The second owner
  // sees the same room from the other side.
  seeder.write(owners[0]!, owners[1]!, pairChat);
  // The group's lines name their writers by position in this array: 0 and 1 are the owners, 2 to 4
  // the characters. Another order would put the words into other mouths.
  seeder.writeGroup([...owners, ...characters.slice(0, 3)]);
}

/**
 * `from` is a user id, not a chat uid, and `at` is on the scale of `backend.now()`. The text lacks
 * the nickname, which is put in front when the notice is posted.
 */
interface Deed {
  from: number;
  at: number;
  text: string;
}

class ChatSeeder {
  private readonly chats: Chats;

  constructor(private readonly backend: Backend) {
    this.chats = backend.messenger.chats;
  }

  /**
   * Posts the lines two minutes apart, the last one `minutesAgo` before now. Four lines with 18
   * minutes get the ages 24, 22, 20 and 18.
   */
  write(owner: string, partner: string, { minutesAgo, unread = 0, lines, ...settings }: SeedChat): void {
    lines.forEach((line, index) => {
      const { isMine, content } = readLine(line);
      const [from, to] = isMine ? [owner, partner] : [partner, owner];
      const message = this.post(from, to, content, minutesAgo + (lines.length - 1 - index) * 2);
      // Of ten lines with two unread, those at index 0 to 7 are marked.
      if (index < lines.length - unread) this.chats.log.mark(message, { read: true });
    });
    // Counted in the log and not from `lines`, so messages that were in the room before count as
    // read too.
    const { length } = this.chats.log.in(this.chats.roomOf(owner, partner));
    this.chats.views.change(owner, partner, { readTo: length - unread, ...settings });
    this.chats.views.change(partner, owner, { readTo: length });
  }

  /** The latest deeds that the notice pages list, each as the line that came when it was done. */
  writeNotices({ id }: User): void {
    const { posts, relations } = this.backend;
    const own = posts.of(id);
    const replies = own.flatMap((post) => posts.commentsOf(post.id));
    const deeds: Partial<Record<SystemChannel, Deed[]>> = {
      QUON_PUSH_FOLLOW: relations.follows.to(id).map(({ from, at }) => ({ from, at, text: '关注了你' })),
      QUON_PUSH_LIKE: own
        .flatMap((post) => posts.likes.to(post.id))
        .map(({ from, at }) => ({ from, at, text: '赞了你的动态' })),
      QUON_PUSH_REPLY: replies.map(({ author, at, content }) => ({
        from: author,
        at,
        text: `回复了你：${content}`,
      })),
    };
    for (const [channel, all] of Object.entries(deeds)) {
      // Drops what the user did on their own posts. The ascending order makes
      // `slice(-UNREAD_NOTICES)` take the latest deeds and still post them oldest first. No read
      // position is set for them here.
      const latest = all.filter(({ from }) => from !== id).sort((one, other) => one.at - other.at);
      for (const { from, at, text } of latest.slice(-UNREAD_NOTICES)) {
        const name = this.backend.users.get(from)!.profile.nickname;
        this.post(channel, imUidOf(id), contentOf(`${name} ${text}`), (this.backend.now() - at) / minute);
      }
    }
  }

  writeGroup(members: string[]): void {
    const { name, logo, minutesAgo, unread, lines } = groupChat;
    const id = `group-${randomUUID()}`;
    this.chats.groups.put({ id, name, logo, members });
    // Ten lines, three minutes apart, the last 70 minutes ago: the first is 97 minutes old.
    lines.forEach(([writer, content], index) => {
      this.post(members[writer]!, id, contentOf(content), minutesAgo + (lines.length - 1 - index) * 3);
    });
    for (const member of members) this.chats.views.change(member, id, { readTo: lines.length - unread });
  }

  private post(from: string, to: string, content: JsonObject, minutesAgo: number): Message {
    // Each message is limited on its own, so several old ones can end up with the same time. Only
    // the order of posting tells those apart.
    const time = Math.max(Math.floor((this.backend.now() - minutesAgo * minute) / second), EARLIEST);
    return this.chats.post(from, { to, content: JSON.stringify(content), clientMsgNo: randomUUID(), time });
  }
}

function readLine(line: Line): { isMine: boolean; content: JsonObject } {
  if (typeof line === 'string') {
    // The space belongs to the mark: "> Which day?" becomes the owner's "Which day?", while
    // ">Which day?" would be the partner's, with the sign left in.
    const isMine = line.startsWith('> ');
    return { isMine, content: contentOf(isMine ? line.slice(2) : line) };
  }
  // A partner's object must have no key `mine`, or it would be unwrapped as the owner's.
  return 'mine' in line
    ? { isMine: true, content: line.mine as JsonObject }
    : { isMine: false, content: line };
}

const contentOf = (content: string | JsonObject): JsonObject =>
  typeof content === 'string' ? { type: 11, text: { content } } : content;
