import { isMediaContent } from '@/im/contents';
import type { MessageRecord } from '../store/records';

/** What a message waits for. */
export interface Turn {
  /** Resolves when the message's files may be uploaded. */
  readonly upload: Promise<unknown>;
  /** Resolves when the message may be handed to the connection. */
  readonly handOver: Promise<unknown>;
}

/** Later messages of the same chat wait for these promises. */
interface Progress {
  /** Resolves when this message and all earlier ones have been handed to the connection. */
  readonly allHandedOver: Promise<unknown>;
  /** Resolves when all messages before this one have been handed to the connection. */
  readonly earlierHandedOver: Promise<unknown>;
  /**
   * Resolves when later text messages may be sent. Unlike `allHandedOver`, this promise doesn't wait for slow
   * uploads.
   */
  readonly textsAllowed: Promise<unknown>;
}

const START: Progress = {
  allHandedOver: Promise.resolve(),
  earlierHandedOver: Promise.resolve(),
  textsAllowed: Promise.resolve(),
};

/**
 * Sends the messages of each chat in the order in which they were written. Only text messages may overtake a
 * slow upload, so that users can continue to chat while a video is uploaded.
 *
 * Each chat uploads at most two files at a time. More uploads would use all connections that the browser opens
 * to a host. On a slow line, nothing else would load for minutes, and the uploads that wait for a connection
 * would time out.
 */
export class SendOrder {
  /** Maps each chat to the `Progress` of its last message. */
  private readonly chats = new Map<string, Progress>();

  /**
   * Calls `handOver`, which waits for the message's turn. Text messages wait for an earlier file only until
   * `untilLate()` resolves.
   */
  add(
    message: MessageRecord,
    handOver: (turn: Turn) => Promise<void>,
    untilLate: () => Promise<void>,
  ): Promise<void> {
    const chat = `${message.channelId}:${message.channelType}`;
    const before = this.chats.get(chat) ?? START;
    const isFile = isMediaContent(message.body);
    const result = handOver(
      isFile
        ? { upload: before.earlierHandedOver, handOver: before.allHandedOver }
        : { upload: before.textsAllowed, handOver: before.textsAllowed },
    );
    const settled = result.catch(() => {});
    const settledOrLate = isFile ? Promise.race([settled, untilLate()]) : settled;
    const progress = {
      allHandedOver: Promise.all([before.allHandedOver, settled]),
      earlierHandedOver: before.allHandedOver,
      textsAllowed: Promise.all([before.textsAllowed, settledOrLate]),
    };
    this.chats.set(chat, progress);
    void progress.allHandedOver.then(() => {
      if (this.chats.get(chat) === progress) this.chats.delete(chat);
    });
    return result;
  }
}
