import { navigator } from '@/app/navigation/Navigator';
import type { UserShareOptions } from './openUserShare';

/** All ways in which somebody's page can reach others, and what else can be done about him. */
export async function shareUser(userId: number, options?: UserShareOptions): Promise<void> {
  const { openUserShare } = await navigator.fetchCode(() => import('./openUserShare'));
  await openUserShare(userId, options);
}
