import { navigator } from '@/app/navigation/Navigator';
import type { UserShareOptions } from './openUserShare';

/** All ways in which somebody's page can reach others, and what else can be done about him. */
export const shareUser = (userId: number, options?: UserShareOptions): Promise<void> =>
  navigator.loadThenOpen(
    () => import('./openUserShare'),
    ({ openUserShare }) => openUserShare(userId, options),
  );
