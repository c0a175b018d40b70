import { reaction } from 'mobx';
import type { Services } from '../services';

/**
 * Calls the listener whenever the phone has reconnected and synced its messages. Other devices may have
 * changed the account's data in the meantime. The first sync after the start of the app doesn't count.
 */
export function onReconnect({ im }: Pick<Services, 'im'>, signal: AbortSignal, listener: () => void): void {
  reaction(
    () => im.syncCount,
    (count) => {
      if (count > 1) listener();
    },
    { signal },
  );
}
