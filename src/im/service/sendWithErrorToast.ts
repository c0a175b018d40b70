import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { ChannelType, MessageStatus } from '@/im/client/store/records';
import type { MessageContent } from '@/im/contents';
import { peopleOf } from '@/people/People';
import type { Person } from '@/people/Person';
import { showToast } from '@/ui_kit/feedback/overlay';
import { ensureChatAccess } from './ensureChatAccess';
import { imOf } from './imOf';
import { refusalText } from './refusalText';
import { sendToChat } from './sendToChat';

/** Sends a message without opening its chat. If sending fails, shows the reason and returns false. */
export async function sendWithErrorToast(
  services: Services,
  { userId, imUid }: Pick<Person, 'userId' | 'imUid'>,
  content: MessageContent,
): Promise<boolean> {
  if (!(await ensureChatAccess(services))) return false;
  const channel = { channelId: imUid, channelType: ChannelType.person };
  const status = await sendToChat(imOf(services), content, channel).catch((error) => {
    services.reportError(error);
    return MessageStatus.failed;
  });
  if (status === MessageStatus.sent || status === MessageStatus.sending) return true;
  showToast(t(refusalText({ status, body: content }, peopleOf(services).get(userId)) ?? 'errorOccurred'));
  return false;
}
