/*
 * Keeps an ordered list of ids and takes the details from the shared `People`, so changed names
 * show up without a change to the list. The constructor starts reading the stored list, and `add`
 * may be called before that has finished. Both go through `setIds`, which removes duplicates and
 * applies the limit.
 */
import { create } from '@bufbuild/protobuf';
import { makeAutoObservable, runInAction } from 'mobx';
import { messageToJsonMap } from '@/api/client/protoJson';
import { UserMetaSchema } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Services } from '@/app/services';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import { blockListOf } from '../BlockList';
import { loadAliases } from '../loadAliases';
import { type People, peopleOf } from '../People';
import type { Person } from '../Person';

/** The people whom the user has picked before, most recent first. They are stored on the phone. */
export class RecentPeople {
  private ids: readonly number[] = [];
  private readonly people: People;
  /** Resolves when `ids` contains the stored people. */
  private readonly restored: Promise<void>;

  constructor(
    private readonly services: Services,
    private readonly storageKey: string,
    private readonly maxCount = Number.POSITIVE_INFINITY,
  ) {
    this.people = peopleOf(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    // Errors are caught here, so `restored` never rejects and `add` can still save after a failed
    // read.
    this.restored = this.restore().catch(services.reportError);
  }

  get users(): Person[] {
    const { ids, people } = this;
    // Hidden people keep their place in `ids`, so they reappear once they are unblocked.
    return ids.map((userId) => people.get(userId)).filter((user) => !user.isBlocking && !user.isDeleted);
  }

  async add({ userId }: Pick<Person, 'userId'>): Promise<void> {
    this.setIds([userId, ...this.ids]);
    // Saving earlier would overwrite the stored people with an incomplete list.
    await this.restored;
    const list = this.ids.map((id) =>
      messageToJsonMap(UserMetaSchema, create(UserMetaSchema, this.people.get(id))),
    );
    await this.services.cache.cacheReplyJson(this.storageKey, list);
  }

  /** The stored names and pictures may be outdated, so newer data about the same people takes precedence. */
  private async restore(): Promise<void> {
    const { people } = this;
    const stored = (await this.services.cache.readMessages(this.storageKey, UserMetaSchema)) ?? [];
    if (stored.length === 0) return;
    runInAction(() => {
      for (const user of stored) people.merge(user, FROM_CACHE);
      // People added during loading stay in front, as they were picked later.
      this.setIds([...this.ids, ...stored.map(({ userId }) => userId)]);
    });
    const updates = [blockListOf(this.services).refresh(), loadAliases(people, stored)];
    // Not awaited, so `add` doesn't have to wait for the server.
    Promise.all(updates).catch(this.services.reportError);
  }

  private setIds(ids: readonly number[]): void {
    // A set keeps the first occurrence, so adding 2 to [8, 2] gives [2, 8].
    this.ids = [...new Set(ids)].slice(0, this.maxCount);
  }
}
