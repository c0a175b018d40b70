import type { MessageRecord } from '@/im/client/store/records';
import type { MessageContent } from '@/im/contents';
import type { ChatModel } from '../model/ChatModel';

export interface BubbleProps<Type extends MessageContent['type']> {
  chat: ChatModel;
  message: MessageRecord;
  content: Extract<MessageContent, { type: Type }>;
  isMine: boolean;
}
