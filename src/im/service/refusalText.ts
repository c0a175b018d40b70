import type { TextKey } from '@/app/texts/texts';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { ShareClubContent, SharePostContent, ShareUserContent } from '@/im/contents';
import type { Person } from '@/people/Person';

const sharedItemTypes: readonly number[] = [
  SharePostContent.type,
  ShareUserContent.type,
  ShareClubContent.type,
];

/** Returns why the server has refused a message, or undefined if it hasn't. */
export function refusalText(
  { status, body }: Pick<MessageRecord, 'status' | 'body'>,
  receiver?: Pick<Person, 'isBlocking' | 'isDeleted'>,
): TextKey | undefined {
  switch (status) {
    case MessageStatus.againstRules:
      // Shared items contain no text from the sender, so the server refuses them only if the item no longer
      // exists.
      return sharedItemTypes.includes(body.type) ? 'sharedGone' : 'messageAgainstRules';
    case MessageStatus.refusedByReceiver:
      if (receiver?.isDeleted) return 'userUnavailable';
      return receiver?.isBlocking ? 'messageYouBlockedHim' : 'messageRejected';
    case MessageStatus.strangerLimitReached:
      return 'messageLimit';
    default:
      return undefined;
  }
}
