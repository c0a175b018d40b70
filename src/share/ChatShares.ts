import type { Services } from '@/app/services';
import { ofSession } from '@/app/session/Session';
import { t } from '@/app/texts/texts';
import { ChannelType, MessageStatus } from '@/im/client/store/records';
import type { MessageContent } from '@/im/contents';
import { imOf } from '@/im/service/imOf';
import { refusalText } from '@/im/service/refusals';
import { sendToChat } from '@/im/service/sendToChat';
import { peopleOf } from '@/people/People';
import type { Person } from '@/people/Person';
import { RecentPeople } from '@/people/picker/RecentPeople';
import { showBanNotice } from '@/ui_kit/dialogs/showBanNotice';
import { showToast } from '@/ui_kit/feedback/overlay';

const MAX_SHARES = 20;

export type ChatPartner = Pick<Person, 'userId' | 'imUid' | 'nickname'>;

/** Cards that the user sends into chats, and to whom he has sent some: the latest first. */
export class ChatShares {
  readonly recent: RecentPeople;

  constructor(private readonly services: Services) {
    this.recent = new RecentPeople(services, 'share_to_list', MAX_SHARES);
  }

  /** False when it can't arrive; the user has been told why. */
  async send(user: ChatPartner, card: MessageContent): Promise<boolean> {
    const { services } = this;
    const im = imOf(services);
    const ban = await services.bans.checkImBan();
    if (ban.isBan) void showBanNotice(ban);
    if (ban.isBan || !(await im.askToReturn())) return false;
    const channel = { channelId: user.imUid, channelType: ChannelType.person };
    const status = await sendToChat(im, card, channel).catch((error) => {
      services.reportError(error);
      return MessageStatus.failed;
    });
    const hasArrived = status === MessageStatus.sent || status === MessageStatus.sending;
    if (hasArrived) void this.recent.add(user);
    else showToast(t(refusalText(status, peopleOf(services).of(user.userId).isBlocking) ?? 'errorOccurred'));
    return hasArrived;
  }
}

export const chatSharesOf = ofSession((services) => new ChatShares(services));
