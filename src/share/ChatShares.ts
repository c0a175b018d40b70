import type { Services } from '@/app/services';
import { sessionScoped } from '@/app/session/sessionScoped';
import type { MessageContent } from '@/im/contents';
import { sendWithErrorToast } from '@/im/service/sendWithErrorToast';
import type { Person } from '@/people/Person';
import { RecentPeople } from '@/people/picker/RecentPeople';

const MAX_RECIPIENTS = 20;

export type ChatPartner = Pick<Person, 'userId' | 'imUid' | 'nickname'>;

/** Sends cards (messages that show a post, a person or a place) to chats, and remembers the recipients. */
export class ChatShares {
  /** The most recent recipient comes first. */
  readonly recent: RecentPeople;

  constructor(private readonly services: Services) {
    this.recent = new RecentPeople(services, 'share_to_list', MAX_RECIPIENTS);
  }

  /** If the card can't be delivered, shows the reason and resolves to false. */
  async send(user: ChatPartner, card: MessageContent): Promise<boolean> {
    const hasArrived = await sendWithErrorToast(this.services, user, card);
    if (hasArrived) void this.recent.add(user);
    return hasArrived;
  }
}

export const chatSharesOf = sessionScoped((services) => new ChatShares(services));
