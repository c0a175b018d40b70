import type { MessageRecord } from '@/im/client/store/records';

/** Finds the loaded replies to a message, even if that message isn't loaded. */
export class ReplyIndex {
  /**
   * Maps the `clientMsgNo` and the `messageId` of each quoted message to the `clientMsgNo` of its replies.
   * Both ids are keys, because a reply may contain only one of them.
   */
  private readonly replies = new Map<string, Set<string>>();

  /** Does nothing if the message isn't a reply. */
  add({ clientMsgNo, quoted, body }: MessageRecord): void {
    for (const key of [quoted?.clientMsgNo, body.reply?.messageId]) {
      if (!key) continue;
      const replyNos = this.replies.get(key) ?? new Set();
      this.replies.set(key, replyNos.add(clientMsgNo));
    }
  }

  /**
   * Returns the `clientMsgNo` of each reply to a message. Omit `messageId` if the server hasn't accepted the
   * message yet.
   */
  repliesTo(clientMsgNo: string, messageId = ''): ReadonlySet<string> {
    return new Set([...(this.replies.get(clientMsgNo) ?? []), ...(this.replies.get(messageId) ?? [])]);
  }

  clear(): void {
    this.replies.clear();
  }
}
