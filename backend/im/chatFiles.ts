import { ExchangeContent, FlameContent } from '@/im/contents';
import { userIdOf } from '../accounts/users';
import { MINUTE } from '../clock';
import { removeObject } from '../media/files';
import { chatBucket } from '../media/media';
import { webOrigins } from '../settings';
import type { Stores } from '../stores';
import type { Chats } from './chats';
import { isMeantFor, type Message } from './messageLog';

/**
 * How long a snap (a picture that can be seen once) can be loaded again, in case the phone failed to show it.
 */
const VIEWING_PERIOD_MS = 2 * MINUTE;

const mediaUrls = new RegExp(`${webOrigins.chatMedia}/([\\w./@-]+)`, 'g');

const pathsIn = ({ content }: Message) =>
  [...content.matchAll(mediaUrls)].map(([, key]) => `${chatBucket}/${key}`);

/**
 * Decides who may open a file from a chat: only users who have sent or received a message that contains the
 * file.
 */
export class ChatFiles {
  /** The messages that contain each file, by the file's path in the object store. */
  private readonly messages = new Map<string, Message[]>();

  constructor(
    private readonly chats: Chats,
    private readonly backend: Stores,
  ) {
    for (const message of chats.log.all()) this.add(message);
    chats.listeners.push((message) => this.add(message));
  }

  mayOpen(uid: string, path: string): boolean {
    const givesAccess = (message: Message) =>
      !this.isRemoved(message) && !this.isUnansweredOffer(uid, message);
    return this.messagesWith(uid, path).some(givesAccess) && !this.isExpired(path);
  }

  /**
   * Call this after a complete download. A snap (a picture that can be seen once) then expires soon, even if
   * the app doesn't report it as seen.
   */
  recordDownload(uid: string, path: string): void {
    const { objects } = this.backend.media;
    const isSnap = this.messagesWith(uid, path).some(
      ({ kind, from }) => kind === FlameContent.type && from !== uid,
    );
    if (isSnap && !objects.get(path)?.fetchedAt) objects.patch(path, { fetchedAt: this.backend.now() });
  }

  /** Whether the user has been offered this photo, but must first send one of their own in exchange. */
  isOffered(uid: string, path: string): boolean {
    return this.messagesWith(uid, path).some((message) => this.isUnansweredOffer(uid, message));
  }

  /**
   * Deletes the files of a recalled message or an opened snap (a picture that can be seen once), unless
   * another message still needs them.
   */
  removeFilesOf(message: Message): void {
    for (const path of pathsIn(message)) {
      const holders = this.messages.get(path);
      if (!holders?.includes(message) || !holders.every((holder) => this.isRemoved(holder))) continue;
      this.messages.delete(path);
      removeObject(this.backend, path);
    }
  }

  /**
   * Lets the users in a chat open the files of a message. Ignores files that the sender may not share:
   * otherwise, users could get access to any file by sending its name.
   */
  private add(message: Message): void {
    const { from } = message;
    const isForwardable = (received: Message) =>
      received.kind !== FlameContent.type && !this.isUnansweredOffer(from, received);
    for (const path of pathsIn(message)) {
      const mayShare =
        this.backend.media.isOwn(path, userIdOf(from)) || this.messagesWith(from, path).some(isForwardable);
      if (mayShare) this.messages.set(path, [...(this.messages.get(path) ?? []), message]);
    }
  }

  /** The messages with this file that the user has sent or received. */
  private messagesWith(uid: string, path: string): Message[] {
    const isFor = (message: Message) => this.chats.members(message).includes(uid) && isMeantFor(uid, message);
    return (this.messages.get(path) ?? []).filter(isFor);
  }

  /** Whether the message offers the user a photo swap, and the user hasn't sent their own photo yet. */
  private isUnansweredOffer(uid: string, { id, kind, from }: Message): boolean {
    return kind === ExchangeContent.type && from !== uid && this.chats.log.stateOf(id)?.peerId === undefined;
  }

  private isExpired(path: string): boolean {
    const { fetchedAt } = this.backend.media.objects.get(path) ?? {};
    return fetchedAt !== undefined && this.backend.now() - fetchedAt > VIEWING_PERIOD_MS;
  }

  /** Whether the message was recalled, or is a snap (a picture that can be seen once) that was opened. */
  private isRemoved({ id }: Message): boolean {
    const state = this.chats.log.stateOf(id);
    return state?.revokedBy !== undefined || state?.flamed === true;
  }
}
