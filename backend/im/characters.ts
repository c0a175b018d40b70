import type { Backend } from '../backend';
import type { Collection } from '../store';
import type { Message } from './messageLog';
import { replyTo } from './replies';
import type { ImServer } from './server';

const READING_TIME = 600;
const SHORTEST_TYPING = 600;
const LONGEST_TYPING = 2400;
const TIME_PER_LETTER = 40;

/** Lets people behind whom nobody sits read and answer, so that one window alone is lively. */
export class Characters {
  /** Off unless somebody switches it on: tests want to hear only what they said themselves. */
  isOn = false;
  private readonly uids: Collection<object>;
  /** What each chat's character does next. */
  private readonly next = new Map<string, NodeJS.Timeout>();

  constructor(
    private readonly server: ImServer,
    backend: Backend,
  ) {
    this.uids = backend.store.collection('im_characters');
    server.chats.followers.push((message) => {
      const isForCharacter = this.uids.has(message.to) && !this.uids.has(message.from);
      if (this.isOn && isForCharacter) this.answer(message);
    });
  }

  add(uid: string): void {
    this.uids.put(uid, {});
  }

  has(uid: string): boolean {
    return this.uids.has(uid);
  }

  stop(): void {
    this.isOn = false;
    for (const timer of this.next.values()) clearTimeout(timer);
  }

  /** Several messages in a row get one answer, after the last. */
  private answer(message: Message): void {
    const { from, to, room } = message;
    const turn = this.server.chats.log.in(room).filter((earlier) => earlier.from === to).length;
    const content = replyTo(message, turn);
    const typingTime = Math.min(SHORTEST_TYPING + content.length * TIME_PER_LETTER, LONGEST_TYPING);
    this.later(room, READING_TIME, () => {
      this.server.actions.read(to, from, String(message.id));
      this.later(room, typingTime, () => this.server.sendAs(to, from, { type: 11, text: { content } }));
    });
  }

  private later(room: string, delay: number, action: () => void): void {
    clearTimeout(this.next.get(room));
    this.next.set(room, setTimeout(action, delay).unref());
  }
}
