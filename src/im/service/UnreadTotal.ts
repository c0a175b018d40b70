import { makeAutoObservable, runInAction } from 'mobx';
import { SingleFlight } from '@/app/SingleFlight';
import type { ImEvents } from '@/im/client/messages/ImEvents';

/** The number of unread messages in all conversations that aren't muted. */
export class UnreadTotal {
  count = 0;
  private isOutdated = false;
  private readonly counting = new SingleFlight(() => this.countAgain());

  constructor(
    events: ImEvents,
    private readonly countUnread: () => Promise<number>,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    const refresh = () => void this.refresh();
    events.conversationsRefreshed.add('unread', refresh);
    events.conversationDeleted.add('unread', refresh);
    events.allConversationsCleared.add('unread', refresh);
    events.channelRefreshed.add('unread', refresh);
  }

  /** Recounts the unread messages. Calls during a running count are combined into a single recount. */
  refresh(): Promise<void> {
    this.isOutdated = true;
    return this.counting.run();
  }

  private async countAgain(): Promise<void> {
    while (this.isOutdated) {
      this.isOutdated = false;
      const count = await this.countUnread();
      runInAction(() => {
        this.count = count;
      });
    }
  }
}
