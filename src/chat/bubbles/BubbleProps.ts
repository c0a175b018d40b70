import type { MessageRecord } from '@/im/client/store/records';
import type { MessageContent } from '@/im/contents';
import type { ChatModel } from '../model/ChatModel';

export interface BubbleProps<Content extends MessageContent> {
  chat: ChatModel;
  message: MessageRecord;
  /** The content of `message`, in the language of the app. */
  content: Content;
  isMine: boolean;
}
