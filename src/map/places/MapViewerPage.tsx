/*
 * Draws a map with a marker for the place and, once it is known, one for the user.
 * `MapViewerController` owns the camera and decides what is in view; the page only passes that
 * camera to the map and forwards the reset button, which makes the map follow the user again after
 * a drag.
 */
import { observer } from 'mobx-react-lite';
import type { PageProps } from '@/app/navigation/routeTable';
import { usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t, texts } from '@/app/texts/texts';
import { AppImage } from '@/ui_kit/images/AppImage';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { Page } from '@/ui_kit/layout/Page';
import { mapTiles } from '@/ui_kit/map/mapTiles';
import { MapMarker, TileMap } from '@/ui_kit/map/TileMap';
import { MapViewerController } from './MapViewerController';
import styles from './MapViewerPage.module.css';
import { MapAttribution, ResetButton } from './mapOverlays';

/** Shows a location that was sent in a chat, and the user's own position. */
export default observer(function MapViewerPage({
  hisLatCode: latitude,
  hisLngCode: longitude,
}: PageProps<'/other_common_map_show'>) {
  const { settings, currentUser } = useServices();
  const viewer = usePageController(
    ({ location }) => new MapViewerController({ latitude, longitude }, location),
  );
  // `userPosition` is read from the location service during rendering, so the observer moves the
  // avatar when the service reports a new position. While it is undefined, only the marker of the
  // place is drawn.
  const { place, userPosition, camera } = viewer;
  return (
    <Page title={t('map')} scrolls={false} testId="map_viewer">
      <TileMap className={styles.map} camera={camera} loadTile={mapTiles(settings.isDark, texts.language)}>
        <MapMarker {...place}>
          <AppImage source="asset" path="assets/images/home_location_self.svg" width={23} height={32} />
        </MapMarker>
        {userPosition && (
          <MapMarker {...userPosition}>
            <UserAvatar className={styles.user} avatar={currentUser.profile.avatar} size={37} />
          </MapMarker>
        )}
      </TileMap>
      <MapAttribution className={styles.attribution} />
      <ResetButton className={styles.reset} onClick={() => viewer.reset()} />
    </Page>
  );
});
