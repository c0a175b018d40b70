/*
 * Builds the controller for the nearby list and adds the lock to the general people view. The view
 * itself decides nothing about access.
 */
import { observer } from 'mobx-react-lite';
import { usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { mayBrowseNearby } from '../nearbySearch';
import { AccessCards } from './AccessCards';
import { makeNearbyList } from './makeNearbyList';
import styles from './NearbyPage.module.css';
import { openNearbyAccessSheet } from './openNearbyAccessSheet';
import { PeopleBrowser } from './PeopleBrowser';
import { PeopleBrowserView } from './PeopleBrowserView';

/** Shows the nearby list as a separate page, which opens from the Me tab. */
export default observer(function NearbyPage() {
  // `PeopleBrowser` passes its own filter to this callback, so the list sends requests with the
  // same filter that the panel changes.
  const page = usePageController(
    (services) => new PeopleBrowser(services, (filter) => makeNearbyList(services, filter)),
  );
  // `PeopleBrowserView` treats a missing `explainLock` as unlocked, so it must be undefined, not
  // an empty function, for users who may browse.
  const isLocked = !mayBrowseNearby(useServices().currentUser.profile);
  return (
    <PeopleBrowserView
      page={page}
      title={t('nearbyPeople')}
      explainLock={isLocked ? openNearbyAccessSheet : undefined}
      bottom={
        isLocked && (
          <div className={styles.access}>
            <AccessCards />
          </div>
        )
      }
      testId="me_near"
    />
  );
});
