import { makeAutoObservable, runInAction } from 'mobx';
import { messageToJsonMap } from '@/api/client/protoJson';
import { type UserMeta, UserMetaSchema } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Services } from '@/app/services';
import { ofSession } from '@/app/session/Session';
import { t } from '@/app/texts/texts';
import { ChannelType, MessageStatus } from '@/im/client/store/records';
import type { MessageContent } from '@/im/contents';
import { imOf } from '@/im/service/imOf';
import { refusalText } from '@/im/service/refusals';
import { sendToChat } from '@/im/service/sendToChat';
import { peopleOf } from '@/people/People';
import { showBanNotice } from '@/ui_kit/dialogs/showBanNotice';
import { showToast } from '@/ui_kit/feedback/overlay';

const KEPT = 'share_to_list';
const MAX_SHARES = 20;

/** Cards that the user sends into chats, and to whom he has sent some: the latest first. */
export class ChatShares {
  recent: readonly UserMeta[] = [];

  constructor(private readonly services: Services) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    void this.restore();
  }

  /** False when it can't arrive; the user has been told why. */
  async send(user: UserMeta, card: MessageContent): Promise<boolean> {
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
    if (hasArrived) this.remember(user);
    else showToast(t(refusalText(status, peopleOf(services).of(user.userId).isBlocking) ?? 'errorOccurred'));
    return hasArrived;
  }

  private remember(user: UserMeta): void {
    this.recent = [user, ...this.recent.filter(({ imUid }) => imUid !== user.imUid)].slice(0, MAX_SHARES);
    const list = this.recent.map((one) => messageToJsonMap(UserMetaSchema, one));
    void this.services.cache.cacheReplyJson(KEPT, list);
  }

  private async restore(): Promise<void> {
    const kept = await this.services.cache.readMessages(KEPT, UserMetaSchema);
    runInAction(() => {
      if (kept && this.recent.length === 0) this.recent = kept;
    });
  }
}

export const chatSharesOf = ofSession((services) => new ChatShares(services));
