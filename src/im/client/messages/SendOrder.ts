import { isMediaContent } from '@/im/contents';
import type { MessageRecord } from '../store/records';

/** Later messages of the same chat wait for these promises. */
interface Progress {
  /** Resolves when this message and all earlier ones have been handed to the connection. */
  readonly allHandedOver: Promise<unknown>;
  /**
   * Resolves when later text messages may be sent. Unlike `allHandedOver`, this promise doesn't wait for slow
   * uploads.
   */
  readonly textsAllowed: Promise<unknown>;
}

const START: Progress = { allHandedOver: Promise.resolve(), textsAllowed: Promise.resolve() };

/**
 * Sends the messages of each chat in the order in which they were written, although their files are uploaded
 * in parallel. Only text messages may overtake a slow upload, so that users can continue to chat while a
 * video is uploaded.
 */
export class SendOrder {
  /** Maps each chat to the `Progress` of its last message. */
  private readonly chats = new Map<string, Progress>();

  /**
   * Calls `handOver` with a promise that resolves when all messages that must be sent earlier have been
   * handed over. Text messages wait for an earlier file only until `untilLate()` resolves.
   */
  add(
    message: MessageRecord,
    handOver: (turn: Promise<unknown>) => Promise<void>,
    untilLate: () => Promise<void>,
  ): Promise<void> {
    const chat = `${message.channelId}:${message.channelType}`;
    const before = this.chats.get(chat) ?? START;
    const isFile = isMediaContent(message.body);
    const result = handOver(isFile ? before.allHandedOver : before.textsAllowed);
    const settled = result.catch(() => {});
    const settledOrLate = isFile ? Promise.race([settled, untilLate()]) : settled;
    const progress = {
      allHandedOver: Promise.all([before.allHandedOver, settled]),
      textsAllowed: Promise.all([before.textsAllowed, settledOrLate]),
    };
    this.chats.set(chat, progress);
    void progress.allHandedOver.then(() => {
      if (this.chats.get(chat) === progress) this.chats.delete(chat);
    });
    return result;
  }
}
