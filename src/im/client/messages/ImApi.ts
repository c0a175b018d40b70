import type { ConversationInfo, MessageExtra, MessageInfo } from '@/api/schema/gen/im/v1/im_pb';
import type { MediaContent } from '@/im/contents';
import type { MessageRange } from '../store/History';
import type { ChannelKey, MessageRecord } from '../store/records';

/**
 * The API calls of the IM client. Unless stated otherwise, a failed call reports its error itself and
 * resolves to undefined.
 */
export interface ImApi {
  /**
   * Returns the conversations that have changed, each with up to 200 messages. `syncKey` contains the
   * sequence number of the last synced message of each conversation. If `syncKey` is empty, returns all
   * conversations.
   */
  syncConversations(syncKey: string): Promise<readonly ConversationInfo[] | undefined>;
  syncChannelMessages(range: MessageRange): Promise<readonly MessageInfo[] | undefined>;
  /**
   * Returns the changes to a channel's messages since this version, such as recalls. Rejects if the server
   * doesn't answer.
   */
  syncMessageExtras(channel: ChannelKey, version: number): Promise<readonly MessageExtra[] | undefined>;
  /** Uploads the message's files. Rejects if an upload fails or is canceled. */
  uploadAttachment(message: MessageRecord, signal: AbortSignal): Promise<UploadResult>;
}

/** The content with the URLs of its files or, if the upload has failed, the new status of the message. */
export type UploadResult = { content: MediaContent } | { failedWith: number };
