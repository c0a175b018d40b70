/*
 * Draws a region's places as a row of cards that open a place's page, under a header that can open
 * the complete list. The data comes from the `places` list of `RegionContent`, and `StripItems`
 * decides whether the cards, the skeleton, the note or an error appears. The first load is started
 * by `RegionContent`, not here.
 */
import { observer } from 'mobx-react-lite';
import type { PlaceSummary } from '@/api/client/club';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { Icon } from '@/ui_kit/images/Icon';
import { PlaceLogo } from '@/ui_kit/images/PlaceLogo';
import { SkeletonBox } from '@/ui_kit/placeholders/SkeletonBox';
import type { RegionContent } from './RegionContent';
import styles from './RegionView.module.css';
import { Strip, StripItems } from './Strip';

/** The places of a region, nearest first. */
export const PlaceStrip = observer(function PlaceStrip({ content }: { content: RegionContent }) {
  const { places, region } = content;
  const { items } = places;
  // The route gets a copy of the array, so later changes to the strip's own array don't reach the
  // opened list.
  const openList = () =>
    openNamedRoute('/nearby_club_list', { clubList: [...items], adminCode: region.adminCode });
  // Without items there is no handler, and `Strip` then leaves out its button. This covers loading
  // and failure as well as a region without places.
  return (
    <Strip title="cityPlaces" onMore={items.length > 0 ? openList : undefined}>
      <StripItems list={places} skeleton={placesSkeleton} placeholder={<NoPlaces />}>
        <div className={styles.row} data-testid="club_list">
          {items.map((place) => (
            <PlaceCard key={place.id} place={place} />
          ))}
        </div>
      </StripItems>
    </Strip>
  );
});

const NoPlaces = observer(function NoPlaces() {
  return (
    <div className={styles.note}>
      {t('noPlaces')}
      <Pressable press="none" onClick={() => void openNamedRoute('/nearby_club_create')}>
        {t('createPlaceNow')}
        <Icon name="assets/images/arrow_right_10.svg" width={9} />
      </Pressable>
    </div>
  );
});

const PlaceCard = ({ place: { id, name, logoUrl, locationAddress } }: { place: PlaceSummary }) => (
  <Pressable
    className={styles.place}
    onClick={() => void openNamedRoute('/nearby_club_index', { clubId: id })}
  >
    <PlaceLogo url={logoUrl} size={48} />
    <b>{name}</b>
    <small>{locationAddress}</small>
  </Pressable>
);

/**
 * One constant element serves both this strip and `RegionSkeleton`, which needs it before any
 * `RegionContent` exists. It contains no text or observable data, so it can be built once at
 * module level.
 */
export const placesSkeleton = (
  <div className={styles.row} aria-busy>
    {['first', 'second', 'third'].map((place) => (
      <SkeletonBox key={place} width={108} height={118} radius={10} />
    ))}
  </div>
);
