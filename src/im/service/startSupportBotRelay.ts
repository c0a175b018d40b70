import { systemAccounts } from '@/api/client/systemAccounts';
import type { Services } from '@/app/services';
import { mutationQueueOf } from '@/app/sync/MutationQueue';
import type { ImEvents } from '@/im/client/messages/ImEvents';
import { TextContent } from '@/im/contents';

/**
 * Forwards the messages that the user sends to customer service to the support bot, which replies in the
 * chat.
 */
export function startSupportBotRelay(services: Services, events: ImEvents): void {
  events.messageAccepted.add('support', ({ channelId, messageSeq, clientMsgNo, body }) => {
    if (channelId !== systemAccounts.support || body.type !== TextContent.type) return;
    const { imUid } = services.currentUser.profile;
    const question = { channelId, messageSeq, imUid, text: body.text };
    void mutationQueueOf(services).mutate('question', clientMsgNo, { to: question });
  });
}
