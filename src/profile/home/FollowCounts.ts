import { makeAutoObservable } from 'mobx';
import { SnsRelation } from '@/api/client/sns';
import type { GetRdStatisticsReply } from '@/api/schema/gen/sns/v1/sns_pb';
import { CachedQuery } from '@/app/CachedQuery';
import type { Disposer } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { type MutationQueue, mutationQueueOf } from '@/app/sync/MutationQueue';
import type { UserProfile } from './UserProfile';

/** Changes by the signed-in user that affect the counts. */
const relationMutations = ['follow', 'removeFollower', 'block'] as const;

/** How many people follow the owner of a user's page, and how many people the owner follows. */
export class FollowCounts {
  private readonly query = new CachedQuery(() => SnsRelation.getStatistics(this.profile.userId));
  private readonly mutationQueue: MutationQueue;

  constructor(
    services: Services,
    private readonly profile: UserProfile,
  ) {
    this.mutationQueue = mutationQueueOf(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  /** Undefined until the counts have loaded. */
  get reply(): GetRdStatisticsReply | undefined {
    return this.query.reply;
  }

  ready(): Disposer[] {
    void this.query.restore();
    return relationMutations.map((name) => this.mutationQueue.onSettled(name, this.onRelationChange));
  }

  async load(): Promise<void> {
    // Send the user's pending follows and blocks first, so that the counts include them.
    await this.mutationQueue.flush(...relationMutations);
    await this.query.load();
  }

  private onRelationChange(userId: number): void {
    const { profile } = this;
    if (profile.isOwn || userId === profile.userId) void this.load();
  }
}
