import { navigator } from '@/app/navigation/Navigator';
import type { UserShareOptions } from './openUserShare';

/**
 * Opens the share sheet of a user's page. The sheet also has buttons to chat with, block or report the user.
 */
export const shareUser = (userId: number, options?: UserShareOptions): Promise<void> =>
  navigator.loadThenOpen(
    () => import('./openUserShare'),
    ({ openUserShare }) => openUserShare(userId, options),
  );
