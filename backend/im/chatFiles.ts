import { ExchangeContent, FlameContent } from '@/im/contents';
import { userIdOf } from '../accounts/users';
import { minute } from '../clock';
import { removeObject } from '../media/files';
import { chatBucket } from '../media/media';
import { webAddress } from '../settings';
import type { Stores } from '../stores';
import { type Chats, isMeantFor } from './chats';
import type { Message } from './messageLog';

/** Long enough to fetch it again when the phone fails to show it. */
const TIME_TO_SEE = 2 * minute;

const addresses = new RegExp(`${webAddress.chatMedia}/([\\w./@-]+)`, 'g');

const pathsIn = ({ content }: Message) =>
  [...content.matchAll(addresses)].map(([, key]) => `${chatBucket}/${key}`);

/** Pictures, voices and videos of chats open for whoever got them in a message, for as long as it is there. */
export class ChatFiles {
  /** By object path: the messages that brought it. */
  private readonly messages = new Map<string, Message[]>();

  constructor(
    private readonly chats: Chats,
    private readonly backend: Stores,
  ) {
    for (const message of chats.log.all()) this.note(message);
    chats.followers.push((message) => this.note(message));
  }

  mayOpen(uid: string, path: string): boolean {
    const isOpen = (message: Message) => !this.isGone(message) && !this.isOffer(uid, message);
    return this.got(uid, path).some(isOpen) && !this.isSpent(path);
  }

  /** Somebody has all of a file. A picture that is seen once soon opens no more, whether or not his phone tells. */
  noteFetched(uid: string, path: string): void {
    const { objects } = this.backend.media;
    const isSnap = this.got(uid, path).some(({ kind, from }) => kind === FlameContent.type && from !== uid);
    if (isSnap && !objects.get(path)?.fetchedAt) objects.patch(path, { fetchedAt: this.backend.now() });
  }

  /** A photo that opens to this person as soon as he has given his own for it. */
  isOffered(uid: string, path: string): boolean {
    return this.got(uid, path).some((message) => this.isOffer(uid, message));
  }

  /** The message was recalled or burnt: files that no other message holds go with it. */
  forget(message: Message): void {
    for (const path of pathsIn(message)) {
      const holders = this.messages.get(path);
      if (!holders?.includes(message) || !holders.every((holder) => this.isGone(holder))) continue;
      this.messages.delete(path);
      removeObject(this.backend, path);
    }
  }

  /** Naming a file in a message opens it to nobody, unless it is the sender's to show. */
  private note(message: Message): void {
    const { from } = message;
    for (const path of pathsIn(message)) {
      const isFree = (got: Message) => got.kind !== FlameContent.type && !this.isOffer(from, got);
      if (!this.backend.media.isOwn(path, userIdOf(from)) && !this.got(from, path).some(isFree)) continue;
      this.messages.set(path, [...(this.messages.get(path) ?? []), message]);
    }
  }

  private got(uid: string, path: string): Message[] {
    const isFor = (message: Message) => this.chats.members(message).includes(uid) && isMeantFor(uid, message);
    return (this.messages.get(path) ?? []).filter(isFor);
  }

  private isOffer(uid: string, { id, kind, from }: Message): boolean {
    return kind === ExchangeContent.type && from !== uid && this.chats.log.marksOf(id)?.peerId === undefined;
  }

  private isSpent(path: string): boolean {
    const { fetchedAt } = this.backend.media.objects.get(path) ?? {};
    return fetchedAt !== undefined && this.backend.now() - fetchedAt > TIME_TO_SEE;
  }

  private isGone({ id }: Message): boolean {
    const marks = this.chats.log.marksOf(id);
    return marks?.revokedBy !== undefined || marks?.flamed === true;
  }
}
