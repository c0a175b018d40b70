/*
 * Puts the home screen's map together: the tiles, the markers on them, and the pointer and buttons
 * that stay in place above. `HomeController` owns the state, and this code connects map events to
 * it. When a move ends, the loader waits a second and then fetches the region in view; its reply
 * goes into `MapMarkers`, whose selection `Markers` draws. A tap on the map only closes the
 * options menu.
 */
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { useBackHandler } from '@/app/navigation/useLayer';
import { useServices } from '@/app/services';
import { t, texts } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { AppImage } from '@/ui_kit/images/AppImage';
import { mapTiles } from '@/ui_kit/map/mapTiles';
import { MapMarker, TileMap } from '@/ui_kit/map/TileMap';
import { addPin } from '../pins/addPin';
import { MapAttribution } from '../places/mapOverlays';
import type { HomeController } from './HomeController';
import { MapButtons } from './MapButtons';
import styles from './MapView.module.css';
import { PersonMarker, PinMarker, PlaceMarker } from './markers';

/**
 * The map with people and places. A fixed pointer marks its center, and the user moves the map underneath.
 */
export const MapView = observer(function MapView({ home }: { home: HomeController }) {
  const { map } = home;
  const { settings } = useServices();
  // `void` makes the effect return undefined. React would otherwise take the returned promise for
  // a cleanup function.
  useEffect(() => void home.startMap(), [home]);
  // The handler exists only while the menu is open, so that going back closes the menu first.
  useBackHandler(map.areOptionsOpen ? map.closeOptions : undefined);
  // `loadRegion` clears `hasFailed` at the start of each attempt and sets it again on failure, so
  // repeated failures show up as separate changes. The retry loads just the region in view: unlike
  // `load`, it never zooms out. It can be passed without its object because `MarkerLoader` binds
  // its methods.
  useAutoRetry(map.loader.hasFailed, map.loader.loadDebounced);
  return (
    <div className={styles.view} data-moving={map.isGestureActive}>
      <TileMap
        className={styles.map}
        camera={map.camera}
        loadTile={mapTiles(settings.isDark, texts.language)}
        onGestureChange={map.onGestureChange}
        onTap={map.closeOptions}
        onMoveEnd={map.loader.loadDebounced}
      >
        <Markers home={home} />
      </TileMap>
      <CenterMarker home={home} />
      <div className={styles.fade} />
      <MapAttribution className={styles.attribution} />
      <MapButtons home={home} />
    </div>
  );
});

/** This is a separate component, so that new markers don't re-render the map. */
const Markers = observer(function Markers({ home }: { home: HomeController }) {
  // Both are computed by MobX from the stored markers, the visibility switches and a zoom that is
  // updated 200 ms after zooming stops. Moving the map sideways therefore doesn't select the
  // markers again.
  const { shownPeople, shownPlaces } = home.map.markers;
  // Pins that are switched off or have no position yet are skipped.
  return (
    <>
      {shownPeople.map((person) => (
        <MapMarker key={`user_${person.userId}`} {...person}>
          <PersonMarker person={person} />
        </MapMarker>
      ))}
      {shownPlaces.map((place) => (
        <MapMarker key={`club_${place.id}`} {...place}>
          <PlaceMarker place={place} />
        </MapMarker>
      ))}
      {home.pins.list.map(
        ({ number, position, isOn }) =>
          position &&
          isOn && (
            <MapMarker key={`shadow_${number}`} {...position}>
              <PinMarker number={number} />
            </MapMarker>
          ),
      )}
    </>
  );
});

/**
 * A fixed pointer at the center of the map, with a button that places a pin there. A pin is an extra position
 * of the user.
 */
const CenterMarker = observer(function CenterMarker({ home }: { home: HomeController }) {
  const { settings } = useServices();
  const theme = settings.isDark ? '_dark' : '';
  const { isButtonShown } = home.pinPlacement;
  // The pointer is outside `TileMap`, so it stays put while the map moves. The button is hidden by
  // style only, and `inert` keeps it from being used meanwhile.
  return (
    <div className={styles.center}>
      <AppImage source="asset" path={`assets/images/home_location_self${theme}.svg`} width={23} height={32} />
      <Pressable
        className={styles.addPin}
        data-shown={isButtonShown}
        inert={!isButtonShown}
        onClick={() => void addPin(home)}
      >
        {t('pinAdd')}
      </Pressable>
    </div>
  );
});
