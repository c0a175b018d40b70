import { computedStruct, makeObservable, observable, reaction, runInAction } from 'mobx';
import type { Services } from '@/app/services';
import type { ImEvents } from '@/im/client/messages/ImEvents';
import type { MessageRecord } from '@/im/client/store/records';
import { isWithPerson } from '@/im/service/systemChannels';
import { peopleOf } from '@/people/People';
import type { ConversationList } from './ConversationList';

/**
 * Hides conversations with people whose accounts were deleted. Their messages are kept, because only the user
 * may delete them.
 */
export class DeletedAccounts {
  /** Whether conversations have been hidden since the user was last told about it. */
  hasUnreportedCleanup = false;
  private readonly disposers: (() => void)[];

  constructor(
    private readonly list: Pick<ConversationList, 'keys' | 'get' | 'hide'>,
    private readonly services: Services,
    events: ImEvents,
  ) {
    makeObservable<this, 'keysToHide'>(this, {
      hasUnreportedCleanup: observable,
      keysToHide: computedStruct,
    });
    this.disposers = [
      events.newMessages.add('deleted accounts', (messages) => this.markAuthorsActive(messages)),
      reaction(
        () => this.keysToHide,
        (keys) => this.hideAll(keys),
      ),
    ];
  }

  end(): void {
    for (const dispose of this.disposers) dispose();
  }

  /** Call this when the user has been told that conversations were hidden. */
  onCleanupReported(): void {
    runInAction(() => {
      this.hasUnreportedCleanup = false;
    });
  }

  /** The keys of visible conversations with deleted accounts. */
  private get keysToHide(): readonly string[] {
    const people = peopleOf(this.services);
    return this.list.keys.filter((key) => {
      const conversation = this.list.get(key)!;
      return isWithPerson(conversation) && people.getByImUid(conversation.channelId).isDeleted;
    });
  }

  private hideAll(keys: readonly string[]): void {
    if (keys.length === 0) return;
    for (const key of keys) this.list.hide(this.list.get(key)!).catch(this.services.reportError);
    this.hasUnreportedCleanup = true;
  }

  /** A new message proves that its sender's account exists. */
  private markAuthorsActive(messages: readonly MessageRecord[]): void {
    const people = peopleOf(this.services);
    for (const { fromUid: imUid } of messages) {
      if (people.getByImUid(imUid).isDeleted) people.patch({ imUid, isDeleted: false });
    }
  }
}
