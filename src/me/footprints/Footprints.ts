/*
 * Holds the people, posts and places that the user opened, along with the selected tab. `ready`
 * reads the three lists from the phone. The getters `users` and `posts` then narrow the stored
 * lists to what may still be shown, so a hidden person or post disappears without another read,
 * while `places` is passed on as stored.
 */
import { makeAutoObservable, runInAction } from 'mobx';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { type Footprint, readFootprints } from '@/app/stores/footprints';
import { PostRevalidator } from '@/feed/store/PostRevalidator';
import { postStoreOf } from '@/feed/store/postStoreOf';
import { readVisitedPeople, withoutGone } from './VisitedPeople';

/** Everything that the user has opened lately, as the phone keeps it. Each list is missing until it has been read. */
export class Footprints implements PageController {
  tab = 0;
  places?: readonly Footprint<'club'>[] = undefined;
  private visited?: readonly Footprint<'user'>[] = undefined;
  private opened?: readonly Footprint<'post'>[] = undefined;
  /** The posts show as they were when they were opened. */
  readonly copies: PostRevalidator;

  constructor(
    private readonly services: Services,
    signal: AbortSignal,
  ) {
    this.copies = new PostRevalidator(postStoreOf(services), signal);
    // `autoBind` lets `select` be passed on as a plain callback. Without `deep`, MobX tracks the
    // replacement of a list, but not changes inside it.
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async ready(): Promise<void> {
    const [visited, opened, places] = await Promise.all([
      readVisitedPeople(this.services),
      readFootprints(this.services, 'post'),
      readFootprints(this.services, 'club'),
    ]);
    // Code after an `await` is no longer part of a MobX action, so it needs its own. The three
    // lists appear together, and if one read fails, none of them is set.
    runInAction(() => Object.assign(this, { visited, opened, places }));
  }

  get users(): readonly Footprint<'user'>[] | undefined {
    return withoutGone(this.services, this.visited);
  }

  get posts(): readonly Footprint<'post'>[] | undefined {
    const store = postStoreOf(this.services);
    return this.opened?.filter(
      ({ post_id, user_id }) => store.isShown(post_id) && !store.people.isHidden(user_id),
    );
  }

  select(tab: number): void {
    this.tab = tab;
  }
}
