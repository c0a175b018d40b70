/*
 * Renders the state of a `PlaceSearch` as rows, a loading logo or a placeholder. The list keeps no
 * state: the caller owns the search and the ticked place, and gets taps and retries through
 * callbacks.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { LoadingLogo } from '@/ui_kit/feedback/LoadingLogo';
import { Icon } from '@/ui_kit/images/Icon';
import { EmptyPlaceholder, FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import styles from './PlaceList.module.css';
import type { PlaceSearch } from './PlaceSearch';
import type { FoundPlace } from './placeServices';

interface PlaceListProps {
  search: PlaceSearch;
  /** Whether the phone is being located, so that the search can't start yet. */
  isLocating?: boolean;
  /**
   * Compared by identity, so it must be one of the objects in the search results. An equal copy
   * wouldn't be ticked.
   */
  ticked?: FoundPlace;
  onSelect: (place: FoundPlace) => void;
  onRetry: () => void;
  /** Rows above the search results. They are shown even while the search is running. */
  children?: ReactNode;
  className?: string;
}

export const PlaceList = observer(function PlaceList(props: PlaceListProps) {
  const { search, isLocating = false, ticked, onSelect, onRetry, children, className = '' } = props;
  // A failure doesn't hide results that `found` still holds: the rows are then shown with the
  // retry placeholder below them.
  const { found, isSearching, hasFailed } = search;
  const places = found?.results ?? [];
  // Rows passed as `children` count as content, so the empty placeholder isn't shown below them.
  // The placeholder for a failed search still is.
  const isEmpty = places.length === 0 && !children;
  return (
    <div className={`${styles.list} ${className}`} data-scroller data-testid="place_list">
      {children}
      {isLocating || isSearching ? (
        <div className={styles.wait}>
          <LoadingLogo />
        </div>
      ) : (
        <>
          {places.map((place, index) => (
            <PlaceRow
              // biome-ignore lint/suspicious/noArrayIndexKey: names aren't unique, and the order never changes
              key={index}
              name={place.name || t('places')}
              distance={formatDistance(place.distanceM)}
              address={place.address || t('location')}
              isTicked={place === ticked}
              onClick={() => onSelect(place)}
            />
          ))}
          {hasFailed && <FailedPlaceholder onRetry={onRetry} />}
          {!hasFailed && isEmpty && <EmptyPlaceholder />}
        </>
      )}
    </div>
  );
});

interface PlaceRowProps {
  name: string;
  address?: string;
  /**
   * Shown in front of the address, and left out if there is no address.
   */
  distance?: string;
  isTicked?: boolean;
  onClick: () => void;
}

export function PlaceRow({ name, address, distance, isTicked = false, onClick }: PlaceRowProps) {
  return (
    <Pressable className={styles.row} press="row" aria-pressed={isTicked} onClick={onClick}>
      <b className={styles.name}>{name}</b>
      {address && (
        <span className={styles.facts}>
          {distance && <span className={styles.distance}>{distance}</span>}
          <span className={styles.address}>{address}</span>
        </span>
      )}
      {isTicked && (
        <Icon
          className={styles.tick}
          name="assets/images/icon_yes_20.svg"
          width={18}
          color="var(--primary)"
        />
      )}
    </Pressable>
  );
}

/**
 * Compares with undefined so that a distance of 0 is still shown, as "0.00km". 1234 m becomes
 * "1.23km".
 */
const formatDistance = (meters: number | undefined) =>
  meters === undefined ? undefined : `${(meters / 1000).toFixed(2)}km`;
