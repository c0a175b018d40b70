import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import type { MessageContent } from '@/im/contents';
import { sendWithErrorToast } from '@/im/service/sendWithErrorToast';
import type { Person } from '@/people/Person';
import { RecentPeople } from '@/people/picker/RecentPeople';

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
    const hasArrived = await sendWithErrorToast(this.services, user, card);
    if (hasArrived) void this.recent.add(user);
    return hasArrived;
  }
}

export const chatSharesOf = sessionScoped((services) => new ChatShares(services));
