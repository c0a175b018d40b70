import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { ChannelType, MessageStatus } from '@/im/client/store/records';
import type { MessageContent } from '@/im/contents';
import { peopleOf } from '@/people/People';
import type { Person } from '@/people/Person';
import { showBanNotice } from '@/ui_kit/dialogs/showBanNotice';
import { showToast } from '@/ui_kit/feedback/overlay';
import { imOf } from './imOf';
import { refusalText } from './refusals';
import { sendToChat } from './sendToChat';

/** Sends somebody a message from outside of his chat. False when it can't arrive; the user has been told why. */
export async function sendOrTell(
  services: Services,
  { userId, imUid }: Pick<Person, 'userId' | 'imUid'>,
  content: MessageContent,
): Promise<boolean> {
  const im = imOf(services);
  const ban = await services.bans.checkImBan();
  if (ban.isBan) void showBanNotice(ban);
  if (ban.isBan || !(await im.askToReturn())) return false;
  const channel = { channelId: imUid, channelType: ChannelType.person };
  const status = await sendToChat(im, content, channel).catch((error) => {
    services.reportError(error);
    return MessageStatus.failed;
  });
  if (status === MessageStatus.sent || status === MessageStatus.sending) return true;
  showToast(t(refusalText(status, peopleOf(services).of(userId)) ?? 'errorOccurred'));
  return false;
}
