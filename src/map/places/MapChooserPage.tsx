/*
 * Connects a map, a search field and a list of places to one `MapChooserController`, which holds
 * the state that they share. Typed text, focus changes and taps on rows reach it as method calls,
 * while drags reach it through the camera that it shares with the map. The observers then render
 * the text, the ticked place and the pending state that it derives. OK passes `close` to
 * `confirm`, which calls it with the result or shows a message and leaves the page open.
 */
import { observer } from 'mobx-react-lite';
import { useRef } from 'react';
import type { PageProps } from '@/app/navigation/routeTable';
import { useClose, usePageController } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t, texts } from '@/app/texts/texts';
import { AppButton } from '@/ui_kit/buttons/AppButton';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { SearchField } from '@/ui_kit/inputs/SearchField';
import { useStatusBarTone } from '@/ui_kit/layout/statusBarTone';
import { mapTiles } from '@/ui_kit/map/mapTiles';
import { TileMap } from '@/ui_kit/map/TileMap';
import { MapChooserController } from './MapChooserController';
import styles from './MapChooserPage.module.css';
import { MapAttribution, ResetButton } from './mapOverlays';
import { PlaceList } from './PlaceList';

/** Lets the user choose a place by moving the map or from a list of places nearby. */
export default observer(function MapChooserPage(props: PageProps<'/other_common_map_choose'>) {
  const { latCode: latitude, lngCode: longitude, snapsToNearestPlace } = props;
  const chooser = usePageController(({ location }) => {
    // Without both coordinates the controller starts at the user's last known position and locates
    // the phone. Zeros, as in `hiddenLocation`, count as missing too.
    const initialPosition = latitude && longitude ? { latitude, longitude } : undefined;
    return new MapChooserController(initialPosition, location, { snapsToNearestPlace });
  });
  // Cancel calls this without a place, and `confirm` calls it with one.
  const close = useClose();
  // A tap on the map blurs the field through this ref. The field's `onBlur` then calls
  // `setTyping(false)`, so the list no longer covers most of the map.
  const field = useRef<HTMLInputElement>(null);
  useStatusBarTone('theme');
  return (
    <div className={styles.page} data-testid="map_chooser">
      <ChooserMap chooser={chooser} onTap={() => field.current?.blur()} />
      <header className={styles.bar}>
        <Pressable className={styles.cancel} onClick={() => close()}>
          {t('cancel')}
        </Pressable>
        <AppButton
          width={52}
          height={26}
          radius={13}
          labelSize={12}
          busy={chooser.isResultPending}
          onClick={() => chooser.confirm(close)}
        >
          {t('ok')}
        </AppButton>
      </header>
      <section className={styles.panel} data-typing={chooser.isTyping}>
        <AppImage
          className={styles.handle}
          source="asset"
          path="assets/images/amap_arrow_up.svg"
          width={39}
          height={11}
        />
        <SearchField
          ref={field}
          value={chooser.text}
          onChange={(text) => chooser.changeText(text)}
          onSubmit={() => chooser.submit()}
          onFocus={() => chooser.setTyping(true)}
          onBlur={() => chooser.setTyping(false)}
          hint={t('searchMap')}
          maxLength={30}
          testId="place_search"
        />
        <PlaceList
          className={styles.list}
          search={chooser.search}
          ticked={chooser.tickedPlace}
          onSelect={(place) => chooser.select(place)}
          onRetry={() => chooser.retry()}
        />
      </section>
    </div>
  );
});

interface ChooserMapProps {
  /**
   * The map moves this controller's camera directly. `onMoveEnd` only starts the search around the
   * new center, and does nothing while a place is selected, so that the list with the tapped row
   * stays.
   */
  chooser: MapChooserController;
  onTap: () => void;
}

/** The map with a fixed marker at its center, which is the chosen position. */
const ChooserMap = observer(function ChooserMap({ chooser, onTap }: ChooserMapProps) {
  const { settings } = useServices();
  return (
    <div className={styles.map}>
      <TileMap
        className={styles.tiles}
        camera={chooser.camera}
        loadTile={mapTiles(settings.isDark, texts.language)}
        onMoveEnd={() => chooser.onMoveEnd()}
        onTap={onTap}
      />
      <AppImage
        className={styles.marker}
        source="asset"
        path="assets/images/amap_location_self.svg"
        width={33}
      />
      <MapAttribution className={styles.attribution} />
      <ResetButton className={styles.reset} onClick={() => chooser.returnToStart()} />
    </div>
  );
});
