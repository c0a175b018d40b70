/*
 * Draws the cards of buttons on the home map and the menu that shows or hides people and places.
 * Nothing is stored here: the components read their state from `HomeController` and its map, and
 * taps go back there as calls. Since each component is a MobX observer, the change such a call
 * makes comes back as a new render. A button that is busy shows a spinner and takes no taps until
 * its work has ended.
 */
import { observer } from 'mobx-react-lite';
import { type TextKey, t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Spinner } from '@/ui_kit/buttons/Spinner';
import { showToast } from '@/ui_kit/feedback/overlay';
import { Icon } from '@/ui_kit/images/Icon';
import { TickMark } from '@/ui_kit/inputs/TickMark';
import { openPinList } from '../pins/PinListSheet';
import type { HomeController } from './HomeController';
import type { HomeMap } from './HomeMap';
import styles from './MapButtons.module.css';

export const MapButtons = observer(function MapButtons({ home }: { home: HomeController }) {
  const { map, filter } = home;
  const { showsPeople, showsPlaces } = map.markers;
  // Lights up the `users` button as a reminder that the map is incomplete. With people shown and
  // places hidden this is true; only with both shown is it false.
  const isSomethingHidden = !showsPeople || !showsPlaces;
  // Both spinners can appear without a tap. The locate button is also busy when `UserTracker`
  // follows the user by itself, and then for at least two seconds. The refresh button is busy as
  // soon as a move of the map ends, because `loadDebounced` sets `isLoading` before its one-second
  // wait.
  return (
    <div className={styles.buttons} data-faint={map.isGestureActive}>
      {home.pinCount > 0 && (
        <div className={styles.card}>
          <MapButton icon="shadow" label="myQuonPin" onClick={() => void openPinList(home)} />
        </div>
      )}
      <div className={`${styles.card} ${styles.two}`}>
        <MapButton icon="select" label="users" isOn={isSomethingHidden} onClick={map.toggleOptions} />
        <MapButton
          icon="filter"
          label="filters"
          isOn={filter.current.isOpen}
          onClick={filter.openFilterPage}
        />
        <DisplayOptions map={map} />
      </div>
      <div className={styles.card}>
        <MapButton
          icon="reset"
          label="currentLocation"
          isBusy={map.tracker.isLocating}
          onClick={() => void map.locateMe()}
        />
      </div>
      <div className={styles.card}>
        <MapButton
          icon="refresh"
          label="update"
          isBusy={map.loader.isLoading}
          onClick={() => void map.loader.reload()}
        />
      </div>
    </div>
  );
});

interface MapButtonProps {
  /**
   * Part of both the file name and the test id: `reset` loads `home_reset_36.svg` and gives
   * `home_reset`. A new value needs an image of that name.
   */
  icon: 'shadow' | 'select' | 'filter' | 'reset' | 'refresh';
  label: TextKey;
  /** Highlights the button. */
  isOn?: boolean;
  /**
   * Replaces the icon with a spinner and drops the click handler, so that a second tap can't start
   * the same work again.
   */
  isBusy?: boolean;
  onClick: () => void;
}

const MapButton = observer(function MapButton({ icon, label, isOn, isBusy, onClick }: MapButtonProps) {
  return (
    <Pressable
      className={styles.button}
      label={t(label)}
      aria-busy={isBusy}
      data-on={isOn}
      onClick={isBusy ? undefined : onClick}
      data-testid={`home_${icon}`}
    >
      {isBusy ? <Spinner /> : <Icon name={`assets/svgs/home_${icon}_36.svg`} width={36} />}
    </Pressable>
  );
});

/** The menu for hiding people or places on the map. */
const DisplayOptions = observer(function DisplayOptions({ map }: { map: HomeMap }) {
  const { markers, areOptionsOpen } = map;
  const setShown = (kind: 'people' | 'places', shouldShow: boolean) => {
    // `setShown` refuses to hide the last visible kind. If places are already hidden, a tap on
    // `users` asks for `('people', false)`, gets false and changes nothing, so the tick stays and
    // the toast tells the user why.
    const isChanged = markers.setShown(kind, shouldShow);
    if (!isChanged) showToast(t('keepOneCategory'));
  };
  // The closed menu stays in the document, so `inert` is needed to keep its options from being
  // focused or tapped.
  return (
    <div className={styles.options} data-shown={areOptionsOpen} inert={!areOptionsOpen}>
      <DisplayOption
        label="users"
        isOn={markers.showsPeople}
        onClick={() => setShown('people', !markers.showsPeople)}
      />
      <DisplayOption
        label="places"
        isOn={markers.showsPlaces}
        onClick={() => setShown('places', !markers.showsPlaces)}
      />
    </div>
  );
});

interface DisplayOptionProps {
  label: TextKey;
  isOn: boolean;
  /**
   * Gets no new value: the parent works out the opposite of the current state.
   */
  onClick: () => void;
}

const DisplayOption = observer(function DisplayOption({ label, isOn, onClick }: DisplayOptionProps) {
  return (
    <Pressable className={styles.option} role="checkbox" aria-checked={isOn} onClick={onClick}>
      <TickMark isOn={isOn} width={13} />
      {t(label)}
    </Pressable>
  );
});
