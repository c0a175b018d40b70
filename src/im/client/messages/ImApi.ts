import type { ConversationInfo, MessageExtra, MessageInfo } from '@/api/schema/gen/im/v1/im_pb';
import type { MediaContent } from '@/im/contents';
import type { MessageRange } from '../store/History';
import type { ChannelKey, MessageRecord } from '../store/records';

/**
 * What the IM client asks of the back end outside its own connection. A call that failed, and has been reported,
 * gives undefined.
 */
export interface ImApi {
  /**
   * The conversations that changed, each with up to 200 messages. `syncKey` names the message of each conversation
   * after which to begin; with an empty one all are sent.
   */
  syncConversations(syncKey: string): Promise<readonly ConversationInfo[] | undefined>;
  syncChannelMessages(range: MessageRange): Promise<readonly MessageInfo[] | undefined>;
  /** What happened to a channel's messages after this version. Fails without an answer. */
  syncMessageExtras(channel: ChannelKey, version: number): Promise<readonly MessageExtra[] | undefined>;
  /** Uploads the message's files. Fails when one doesn't arrive, or nobody wants it any more. */
  uploadAttachment(message: MessageRecord, signal: AbortSignal): Promise<UploadResult>;
}

/** The content with the addresses of its files, or the status that the message fails with. */
export type UploadResult = { content: MediaContent } | { failedWith: number };
