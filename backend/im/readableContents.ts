import { ExchangeContent, FlameContent } from '@/im/contents';
import { type JsonMap, parseJsonMap } from '@/im/contents/json';
import { stringify } from '@/im/contents/payload';
import { type Users, userIdOf } from '../accounts/users';
import type { Message, MessageLog } from './messageLog';
import { isTooLong } from './rules';

/** Creates the contents that users get when they read messages. */
export class ReadableContents {
  constructor(
    private readonly log: MessageLog,
    private readonly users: Users,
  ) {}

  /**
   * A message's content as its readers get it, including the quoted message. The server adds the quoted text
   * itself, so that no sender can forge a quote, and recalled messages disappear from quotes as well.
   */
  of(message: Pick<Message, 'content' | 'kind' | 'quotes'>): string {
    const quoted = message.quotes && this.log.get(message.quotes);
    if (!quoted) return storedContent(message);
    return stringify({ ...parseJsonMap(storedContent(message)), reply: this.quoteOf(quoted) });
  }

  /**
   * Returns a quoted message. Recalled messages, and those that only some users may see, are reduced to their
   * type.
   */
  private quoteOf({ id, seq, from, kind, content, visibles }: Message): JsonMap {
    const isPrivate = visibles !== undefined || kind === FlameContent.type || kind === ExchangeContent.type;
    const isRecalled = this.log.stateOf(id)?.revokedBy !== undefined;
    return {
      root_mid: '',
      message_id: String(id),
      message_seq: seq,
      from_uid: from,
      from_name: this.users.get(userIdOf(from) ?? 0)?.profile.nickname ?? '',
      payload: isPrivate || isRecalled ? { type: kind } : parseJsonMap(storedContent({ content, kind })),
    };
  }
}

/**
 * Returns a message's content, or only its type if the content is too long. Earlier versions stored contents
 * of any length, but a huge message would prevent the app from loading its chats.
 */
const storedContent = (message: Pick<Message, 'content' | 'kind'>): string =>
  isTooLong(message) ? stringify({ type: message.kind }) : message.content;
