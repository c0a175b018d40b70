import { create } from '@bufbuild/protobuf';
import { makeAutoObservable, runInAction } from 'mobx';
import { messageToJsonMap } from '@/api/client/protoJson';
import { UserMetaSchema } from '@/api/schema/gen/sns/v1/sns_pb';
import type { Services } from '@/app/services';
import { FROM_CACHE } from '@/app/sync/logicalClock';
import { loadBlocked } from '../blockedPeople';
import { loadAliases } from '../loadAliases';
import { type People, peopleOf } from '../People';
import type { Person } from '../Person';

/**
 * Whom the user has picked before, the latest first. The phone remembers who they were: they are shown as they are
 * now, and not while he blocks them.
 */
export class RecentPeople {
  private ids: readonly number[] = [];
  private readonly people: People;
  private readonly restored: Promise<void>;

  constructor(
    private readonly services: Services,
    private readonly key: string,
    private readonly most = Number.POSITIVE_INFINITY,
  ) {
    this.people = peopleOf(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
    this.restored = this.restore().catch(services.reportError);
  }

  get users(): Person[] {
    const { ids, people } = this;
    return ids.map((userId) => people.get(userId)).filter((user) => !user.isBlocking && !user.isInvalid);
  }

  async add({ userId }: Pick<Person, 'userId'>): Promise<void> {
    this.ids = [userId, ...this.ids.filter((id) => id !== userId)].slice(0, this.most);
    await this.restored;
    const list = this.ids.map((id) =>
      messageToJsonMap(UserMetaSchema, create(UserMetaSchema, this.people.get(id))),
    );
    await this.services.cache.cacheReplyJson(this.key, list);
  }

  private async restore(): Promise<void> {
    const { people } = this;
    const cached = (await this.services.cache.readMessages(this.key, UserMetaSchema)) ?? [];
    if (cached.length === 0) return;
    runInAction(() => {
      for (const user of cached) people.merge(user, FROM_CACHE);
      this.ids = [...new Set([...this.ids, ...cached.map(({ userId }) => userId)])];
    });
    await Promise.all([loadBlocked(people), loadAliases(people, cached)]);
  }
}
