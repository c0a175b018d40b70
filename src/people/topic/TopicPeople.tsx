/*
 * Shows a sheet with a grid of the people found for a tag. The controller requests them page by
 * page through `peopleListOptions`, which stores the people and filters out hidden ones, and the
 * component renders the resulting `PagedList`. Loading starts in `ready`, not in the constructor.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import { Search } from '@/api/client/search';
import type { Disposer } from '@/app/navigation/Layer';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { peopleListOptions } from '@/people/peopleListOptions';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { PagedList } from '@/ui_kit/lists/PagedList';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { NearbyGrid, NearbyPeopleSkeleton } from '../nearby/NearbyPeople';
import { type NearbyPerson, toNearbyPerson } from '../nearby/NearbyPerson';
import { peopleOf } from '../People';
import styles from './TopicPeople.module.css';

/**
 * A page with fewer people than this counts as the last: after 20 people the list asks for page 2,
 * after 19 it ends. If the last page is exactly full, one more request finds the end.
 */
const PAGE_SIZE = 20;

class TopicPeopleController {
  readonly people: PagedList<NearbyPerson>;

  constructor(
    private readonly services: Services,
    tag: string,
  ) {
    // The page length is taken from the reply, before hidden people are filtered out, so blocked
    // people on a full page don't end the list early.
    this.people = new PagedList<NearbyPerson>({
      ...peopleListOptions(
        peopleOf(services),
        (page = 1) => Search.queryUsersByTags(page, tag),
        ({ list }, page = 1) => ({
          items: list.map(toNearbyPerson),
          nextCursor: list.length < PAGE_SIZE ? undefined : page + 1,
        }),
      ),
      key: ({ userId }) => userId,
    });
  }

  ready(): Disposer[] {
    void this.people.start();
    // The returned disposer ends the refreshing of outdated people that is set up here.
    return [this.services.device.lifecycle.refreshWhenOutdated(this.people.refetchLoaded)];
  }
}

export default observer(function TopicPeople({ tag }: { tag: string }) {
  const { people } = usePageController((services) => new TopicPeopleController(services, tag));
  const close = useClose();
  // Shared by the list view, which attaches it to its element, and the grid, which needs the same
  // scroller.
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <section className={styles.sheet} data-testid="user_search">
      <header className={styles.head}>
        <Pressable className={styles.close} label={t('cancel')} onClick={() => close()}>
          <Icon name="assets/images/button_down_14.svg" width={14} />
        </Pressable>
        <h2>#{tag}</h2>
      </header>
      <div className={styles.list}>
        <RefreshListView
          ref={scroller}
          list={people}
          canRefresh={false}
          skeleton={<NearbyPeopleSkeleton isList={false} />}
          placeholder={<EmptyPlaceholder text={t('userNotFound')} />}
        >
          <NearbyGrid people={people.items} scroller={scroller} />
        </RefreshListView>
      </div>
    </section>
  );
});
