import type { Services } from '@/app/services';
import type { ChannelKey } from '@/im/client/store/records';
import type { ImController } from '@/im/service/ImController';
import type { ChatKind } from './chatKinds';

/** What the parts of an open chat share. */
export interface ChatContext {
  services: Services;
  im: ImController;
  channel: ChannelKey;
  kind: ChatKind;
  /** Aborted once the chat is closed: what comes after a wait concerns nobody here any more. */
  signal: AbortSignal;
}
