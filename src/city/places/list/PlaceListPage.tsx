/*
 * Shows the places of a region as a scrolling list with a header bar and a tile for creating a
 * place. The controller is built from the route's `adminCode` and `clubList` and supplies the list
 * and the state of the guide. `RefreshListView` receives the skeleton and the placeholder, while
 * the page itself maps the items to rows. A tap on a row or on the create button opens another
 * named route, and the page doesn't wait for its result.
 */
import { observer } from 'mobx-react-lite';
import type { PlaceSummary } from '@/api/client/club';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { PageProps } from '@/app/navigation/routeTable';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { NavBackButton } from '@/ui_kit/buttons/NavBackButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { CreatePlaceGuide } from '@/ui_kit/guides/GuideOverlay';
import { Icon } from '@/ui_kit/images/Icon';
import { PlaceLogo } from '@/ui_kit/images/PlaceLogo';
import { Page } from '@/ui_kit/layout/Page';
import { RefreshListView } from '@/ui_kit/lists/RefreshListView';
import { EmptyPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { PostListSkeleton } from '@/ui_kit/placeholders/PostListSkeleton';
import { CategoryTag } from '../CategoryTag';
import { searchCategoryLabels } from '../categories';
import { PlaceListController } from './PlaceListController';
import styles from './PlaceListPage.module.css';

export default observer(function PlaceListPage({
  adminCode,
  clubList: initialPlaces,
}: PageProps<'/nearby_club_list'>) {
  // The route calls the list `clubList`. Here it is renamed to `initialPlaces` and handed to the
  // controller together with the region's code.
  const page = usePageController((services) => new PlaceListController(services, adminCode, initialPlaces));
  // While `showsGuide` is true, the content is `inert`, so it takes neither taps nor keyboard
  // focus. The guide has to stay outside that element, or it couldn't be dismissed. `dismissGuide`
  // is passed on without `page`, so it must work without its receiver.
  const { places, showsGuide, dismissGuide } = page;
  return (
    <Page bar={false} background="gray" scrolls={false} testId="club_list_page">
      <div className={styles.page} inert={showsGuide}>
        <header className={styles.bar}>
          <NavBackButton />
          <h1>{t('nearbyPlaces')}</h1>
          <Pressable className={styles.create} onClick={() => void openNamedRoute('/nearby_club_create')}>
            <Icon name="assets/images/club_add_10.svg" width={12} />
            {t('createPlace')}
          </Pressable>
        </header>
        <main className={styles.panel}>
          <RefreshListView
            list={places}
            canRefresh={false}
            skeleton={<PostListSkeleton className={styles.skeleton} kind="place" count={10} />}
            placeholder={<EmptyPlaceholder text={t('noPlaces')} />}
          >
            <div className={styles.rows}>
              {places.items.map((place) => (
                <PlaceRow key={place.id} place={place} />
              ))}
            </div>
          </RefreshListView>
        </main>
      </div>
      {showsGuide && <CreatePlaceGuide onDismiss={dismissGuide} />}
    </Page>
  );
});

/**
 * The page above can use this constant before its declaration because it reads it during
 * rendering, when the whole module has been evaluated.
 */
const PlaceRow = observer(function PlaceRow({ place }: { place: PlaceSummary }) {
  // Only `id` travels to the place's page, as `clubId`. The category is a key of
  // `searchCategoryLabels`, so a new category needs an entry there. `distance` is printed as it
  // arrives, with no unit or rounding added.
  const { id, name, logoUrl, locationAddress, distance, placeCategory } = place;
  return (
    <Pressable
      className={styles.row}
      press="row"
      onClick={() => void openNamedRoute('/nearby_club_index', { clubId: id })}
      data-testid="place_row"
    >
      <PlaceLogo url={logoUrl} size={48} />
      <span className={styles.facts}>
        <span className={styles.line}>
          <b>{name}</b>
          <CategoryTag label={searchCategoryLabels[placeCategory]} />
        </span>
        <span className={styles.second}>
          <span>{locationAddress}</span>
          {distance}
        </span>
      </span>
    </Pressable>
  );
});
