import { makeAutoObservable, runInAction } from 'mobx';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { type Footprint, readFootprints } from '@/app/stores/footprints';
import { PostRevalidator } from '@/feed/store/PostRevalidator';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { type VisitedUser, VisitHistory } from './VisitHistory';

/**
 * The users, posts and places that the user has opened recently. Each list is undefined until it has been
 * read from the phone.
 */
export class FootprintsController implements PageController {
  tab = 0;
  places?: readonly Footprint<'club'>[] = undefined;
  private storedPosts?: readonly Footprint<'post'>[] = undefined;
  private readonly visits: VisitHistory;
  /** Fetches the posts on the screen again, because their stored copies may be outdated. */
  readonly revalidator: PostRevalidator;

  constructor(
    private readonly services: Services,
    signal: AbortSignal,
  ) {
    this.visits = new VisitHistory(services);
    this.revalidator = new PostRevalidator(postStoreOf(services), signal);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async ready(): Promise<void> {
    const [posts, places] = await Promise.all([
      readFootprints(this.services, 'post'),
      readFootprints(this.services, 'club'),
      this.visits.restore(),
    ]);
    runInAction(() => {
      this.storedPosts = posts;
      this.places = places;
    });
  }

  get users(): readonly VisitedUser[] | undefined {
    return this.visits.users;
  }

  get posts(): readonly Footprint<'post'>[] | undefined {
    const store = postStoreOf(this.services);
    return this.storedPosts?.filter(
      ({ post_id, user_id }) => store.isAvailable(post_id) && !store.people.isHidden(user_id),
    );
  }

  select(tab: number): void {
    this.tab = tab;
  }
}
