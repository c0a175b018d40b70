import type { TextKey } from '@/app/texts/texts';
import { MessageStatus } from '@/im/client/store/records';

/** Why the server didn't deliver a message, in its own words for each reason; nothing when it did. */
export function refusalText(status: number, isBlocking: boolean): TextKey | undefined {
  switch (status) {
    case MessageStatus.againstRules:
      return 'messageAgainstRules';
    case MessageStatus.refusedByReceiver:
      return isBlocking ? 'messageYouBlockedHim' : 'messageRejected';
    case MessageStatus.oneUntilFollowed:
      return 'messageLimit';
    default:
      return undefined;
  }
}
