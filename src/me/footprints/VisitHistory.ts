import { makeAutoObservable } from 'mobx';
import type { Services } from '@/app/services';
import { type Footprint, readFootprints, removeFootprint } from '@/app/stores/footprints';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import { blockListOf } from '@/people/BlockList';
import { peopleOf } from '@/people/People';
import type { PersonReply } from '@/people/Person';

export type VisitedUser = Footprint<'user'>;

/** The users whose pages the user has opened recently. The list is stored on the phone. */
export class VisitHistory {
  private stored?: readonly VisitedUser[] = undefined;

  constructor(private readonly services: Services) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /**
   * Leaves out blocked people and unavailable accounts. Undefined until the list has been read from the
   * phone.
   */
  get users(): readonly VisitedUser[] | undefined {
    const people = peopleOf(this.services);
    return this.stored?.filter(({ user_id }) => !people.isHidden(user_id));
  }

  /**
   * Reads the list, and merges the users' names and pictures into `People`. Removes blocked people and deleted
   * accounts from the phone in the background.
   */
  async restore(): Promise<void> {
    const visited = await readFootprints(this.services, 'user');
    const people = peopleOf(this.services);
    for (const visit of visited) people.merge(personOf(visit), FROM_CACHE);
    this.show(visited);
    this.removeBlockedAndDeleted(visited).catch(this.services.reportError);
  }

  /** Reads the list again after the user has opened more pages. */
  async reload(): Promise<void> {
    this.show(await readFootprints(this.services, 'user'));
  }

  private show(visited: readonly VisitedUser[]): void {
    this.stored = visited;
  }

  /**
   * Removes people from the phone's storage. Otherwise, they would appear at the next start until the server
   * answers. Suspended accounts stay stored, because they may become active again.
   */
  private async removeBlockedAndDeleted(visited: readonly VisitedUser[]): Promise<void> {
    await blockListOf(this.services).refresh();
    const people = peopleOf(this.services);
    const removed = visited.filter(({ user_id }) => {
      const { isBlocking, isDeleted } = people.get(user_id);
      return isBlocking || isDeleted;
    });
    await Promise.all(removed.map(({ user_id }) => removeFootprint(this.services, 'user', user_id)));
  }
}

const personOf = (visit: VisitedUser): PersonReply => ({
  userId: visit.user_id,
  imUid: visit.im_uid,
  nickname: visit.nickname,
  avatar: visit.avatar,
  vipLevel: visit.vip_level,
  isVerified: visit.is_verified,
});
