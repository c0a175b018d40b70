import type { TextKey } from '@/app/texts/texts';
import { MessageStatus } from '@/im/client/store/records';
import type { Person } from '@/people/Person';

/** Why the server didn't deliver a message, in its own words for each reason; nothing when it did. */
export function refusalText(
  status: number,
  receiver?: Pick<Person, 'isBlocking' | 'isInvalid'>,
): TextKey | undefined {
  switch (status) {
    case MessageStatus.againstRules:
      return 'messageAgainstRules';
    case MessageStatus.refusedByReceiver:
      if (receiver?.isInvalid) return 'userUnavailable';
      return receiver?.isBlocking ? 'messageYouBlockedHim' : 'messageRejected';
    case MessageStatus.oneUntilFollowed:
      return 'messageLimit';
    default:
      return undefined;
  }
}
