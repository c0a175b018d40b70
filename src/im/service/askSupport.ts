import { System } from '@/api/client/system';
import type { Services } from '@/app/services';
import type { ImEvents } from '@/im/client/messages/ImEvents';
import { systemAccounts } from '@/im/client/systemAccounts';
import { TextContent } from '@/im/contents';

/** Whatever is written to the customer service is a question: once it is there, a machine answers it by a message. */
export function askSupport({ currentUser, reportError }: Services, events: ImEvents): void {
  events.messageAccepted.add('support', ({ channelId, body }) => {
    if (channelId !== systemAccounts.support || body.type !== TextContent.type) return;
    System.getNewQaResponse(currentUser.profile.imUid, body.text).catch(reportError);
  });
}
