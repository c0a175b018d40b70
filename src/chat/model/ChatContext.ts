import type { Services } from '@/app/services';
import type { ChannelKey } from '@/im/client/store/records';
import type { ImController } from '@/im/service/ImController';
import type { ChatKind } from './chatKinds';

export interface ChatContext {
  services: Services;
  im: ImController;
  channel: ChannelKey;
  kind: ChatKind;
  /** Aborted when the chat is closed. Asynchronous code should then stop. */
  signal: AbortSignal;
}
