import { System } from '@/api/client/system';
import { systemAccounts } from '@/api/client/systemAccounts';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { Services } from '@/app/services';

/**
 * Opens the chat with customer service, which then sends a greeting. Does nothing if the signed-in account is
 * customer service itself.
 */
export async function openSupport({ currentUser, reportError }: Services): Promise<void> {
  if (currentUser.profile.imUid === systemAccounts.support) return;
  System.openingLines().catch(reportError);
  await openNamedRoute('/convo_message_service');
}
