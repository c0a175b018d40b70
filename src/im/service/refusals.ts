import type { TextKey } from '@/app/texts/texts';
import { type MessageRecord, MessageStatus } from '@/im/client/store/records';
import { ShareClubContent, SharePostContent, ShareUserContent } from '@/im/contents';
import type { Person } from '@/people/Person';

const cards: readonly number[] = [SharePostContent.type, ShareUserContent.type, ShareClubContent.type];

/** Why the server didn't deliver a message, in its own words for each reason; nothing when it did. */
export function refusalText(
  { status, body }: Pick<MessageRecord, 'status' | 'body'>,
  receiver?: Pick<Person, 'isBlocking' | 'isDeleted'>,
): TextKey | undefined {
  switch (status) {
    case MessageStatus.againstRules:
      // A card says nothing of its sender's own: it is refused once there is nothing behind it.
      return cards.includes(body.type) ? 'sharedGone' : 'messageAgainstRules';
    case MessageStatus.refusedByReceiver:
      if (receiver?.isDeleted) return 'userUnavailable';
      return receiver?.isBlocking ? 'messageYouBlockedHim' : 'messageRejected';
    case MessageStatus.strangerLimitReached:
      return 'messageLimit';
    default:
      return undefined;
  }
}
