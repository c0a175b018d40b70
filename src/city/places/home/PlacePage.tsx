/*
 * Shows the page of a place, from the first skeleton to the full view with cover, details and
 * posts. The controller owns the data; the components here choose what to render from it and add
 * the scroll effects. Scrolling and pulling write CSS variables to the outer page element, where
 * both the scrolled content and the bar beside it inherit them. React state holds only the two
 * switches that change rarely: whether the bar counts as solid and whether the floating button is
 * shown.
 */
import { observer } from 'mobx-react-lite';
import { type RefObject, type UIEvent, useRef, useState } from 'react';
import type { PlaceDetail } from '@/api/client/club';
import { isUnapproved } from '@/app/addresses';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { PageProps } from '@/app/navigation/routeTable';
import { usePageController } from '@/app/navigation/useLayer';
import { t } from '@/app/texts/texts';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { backAction, CoverBarButton, moreAction } from '@/ui_kit/cover/CoverBarButton';
import { useAutoRetry } from '@/ui_kit/feedback/useAutoRetry';
import { AppImage } from '@/ui_kit/images/AppImage';
import { Icon } from '@/ui_kit/images/Icon';
import { PlaceLogo } from '@/ui_kit/images/PlaceLogo';
import { Page } from '@/ui_kit/layout/Page';
import { useStatusBarTone } from '@/ui_kit/layout/statusBarTone';
import { pixelsPerUnit } from '@/ui_kit/layout/units';
import { useScrollScaling } from '@/ui_kit/lists/useScrollScaling';
import { EmptyPlaceholder, FailedPlaceholder } from '@/ui_kit/placeholders/EmptyPlaceholder';
import { InfoPageSkeleton } from '@/ui_kit/placeholders/InfoPageSkeleton';
import { CategoryTag } from '../CategoryTag';
import { categoryLabels } from '../categories';
import { CheckInRows } from './CheckInRows';
import { PlaceController } from './PlaceController';
import { PlaceInfo } from './PlaceInfo';
import styles from './PlacePage.module.css';
import { useOverscroll } from './useOverscroll';

/** After scrolling this far, the title bar is opaque. In units of 1/375 of the screen width. */
const COLLAPSE_DISTANCE = 193;

/**
 * Details win over everything else, so a failed reload or a closed place keeps showing the cached
 * content. Without details, the skeleton stays until the query fails or the place turns out to be
 * closed.
 */
export default observer(function PlacePage({ clubId: placeId }: PageProps<'/nearby_club_index'>) {
  const place = usePageController((services) => new PlaceController(services, placeId));
  // `load` can be taken off the controller like this because the controller binds its methods; so
  // can `share` below.
  const { detail, isOffline, load } = place;
  const { hasFailed } = place.detailQuery;
  useAutoRetry(hasFailed, load);
  if (detail) return <PlaceView place={place} detail={detail} />;
  if (!hasFailed && !isOffline) return <InfoPageSkeleton />;
  // A closed place gets a plain message, since loading it again wouldn't help. Other failures
  // offer a retry.
  return (
    <Page>
      {isOffline ? (
        <EmptyPlaceholder text={t('placeOffline')} />
      ) : (
        <FailedPlaceholder onRetry={load} waitsForTap />
      )}
    </Page>
  );
});

interface PlaceViewProps {
  place: PlaceController;
  detail: PlaceDetail;
}

/**
 * Fades in the title bar while the user scrolls down, and shows the floating button once they have scrolled
 * past half a screen, where the button in the page is out of sight.
 */
function useScrollEffects(page: RefObject<HTMLElement | null>) {
  // Setting either state to the value it already has changes nothing, so scroll events between the
  // thresholds don't make the page render again.
  const [isBarSolid, setBarSolid] = useState(false);
  const [showsFloatingButton, setShowsFloatingButton] = useState(false);
  const onScroll = ({ currentTarget }: UIEvent<HTMLElement>) => {
    const { scrollTop, clientHeight } = currentTarget;
    // Runs from 0 at the top to 1 at the collapse distance and stays there. On a screen 750 pixels
    // wide a unit is 2 pixels, so the bar is complete after 386 pixels, and scrolling 193 pixels
    // gives 0.5.
    const progress = Math.min(scrollTop / (COLLAPSE_DISTANCE * pixelsPerUnit(currentTarget)), 1);
    // Written straight to the element, because the value changes with almost every scroll event.
    page.current!.style.setProperty('--collapsed', progress.toFixed(3));
    // The buttons and the status bar can't fade, so they switch once the bar is more than half
    // opaque.
    setBarSolid(progress > 0.5);
    // With a visible height of 800 pixels, the button appears after more than 400.
    setShowsFloatingButton(scrollTop > clientHeight / 2);
  };
  return { isBarSolid, showsFloatingButton, onScroll };
}

const PlaceView = observer(function PlaceView({ place, detail }: PlaceViewProps) {
  const { placeId, checkIns, isOffline } = place;
  // Two elements are needed: `scroller` is the one that moves and receives the gestures, while
  // `page` carries the variables for everything inside it.
  const page = useRef<HTMLDivElement>(null);
  const scroller = useRef<HTMLDivElement>(null);
  useOverscroll(page, scroller);
  useScrollScaling(scroller);
  const { isBarSolid, showsFloatingButton, onScroll } = useScrollEffects(page);
  useStatusBarTone(isBarSolid ? 'theme' : 'light');
  // Prefers the cover and falls back to the logo, skipping URLs that are empty or unapproved. If
  // neither is left, the cover area stays without an image.
  const cover = [detail.coverUrl, detail.logoUrl].find((url) => url && !isUnapproved(url));
  // Being undefined for a closed place removes both check-in buttons, the one among the details
  // and the floating one.
  const checkIn = isOffline ? undefined : () => openNamedRoute('/community_publish', { clubId: placeId });
  // The floating button stays mounted while it is hidden, so `inert` has to keep it from being
  // tapped or focused.
  return (
    <div ref={page} className={styles.page} data-testid="club_index">
      <div ref={scroller} className={styles.scroller} data-scroller onScroll={onScroll}>
        <div className={styles.barBackground} />
        <div className={styles.cover}>
          {cover && <AppImage source="network" path={cover} width={375} height={205} />}
        </div>
        <main className={styles.sheet}>
          <span className={styles.logo}>
            <PlaceLogo url={detail.logoUrl} size={67} corner={0.5} />
          </span>
          <div className={styles.title} data-offline={isOffline}>
            {isOffline && <span className={styles.offline}>{t('placeOffline')}</span>}
            <h1 dir="auto">{detail.name}</h1>
            <CategoryTag label={categoryLabels.get(detail.placeCategory)} />
          </div>
          <PlaceInfo place={detail} onCheckIn={checkIn} />
          <CheckInRows checkIns={checkIns} />
        </main>
      </div>
      <div className={styles.bar}>
        <CoverBarButton {...backAction()} isSolid={isBarSolid} />
        <CoverBarButton {...moreAction(place.share)} isSolid={isBarSolid} />
      </div>
      {checkIn && (
        <Pressable
          className={styles.floating}
          data-shown={showsFloatingButton}
          inert={!showsFloatingButton}
          onClick={checkIn}
        >
          <Icon name="assets/images/icon_camera_26.svg" width={22} />
          {t('checkIn')}
        </Pressable>
      )}
    </div>
  );
});
