import type { MessageRecord } from '@/im/client/store/records';
import type { ContentOfType, ContentType } from '@/im/contents';
import type { ChatModel } from '../model/ChatModel';

export interface BubbleProps<Type extends ContentType> {
  chat: ChatModel;
  message: MessageRecord;
  content: ContentOfType<Type>;
  isMine: boolean;
}
