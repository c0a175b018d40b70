/*
 * Draws the markers of the home map: people, places and the user's own pins. Each exported
 * component chooses the content of one kind of marker and wraps it in the shared `Marker`, which
 * adds the entrance animation and the test ID. A place brings its own logo address, whereas a
 * person's picture and names are looked up by user ID. The coordinates serve here only to work out
 * a distance text, not to place the marker on the map.
 */
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { useServices } from '@/app/services';
import { t } from '@/app/texts/texts';
import { usePeople } from '@/people/People';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { AppImage } from '@/ui_kit/images/AppImage';
import { PlaceLogo } from '@/ui_kit/images/PlaceLogo';
import { UserAvatar } from '@/ui_kit/images/UserAvatar';
import { useEntrance } from '@/ui_kit/motion/useEntrance';
import { VipBadge } from '@/ui_kit/users/VipBadge';
import { formatDistanceFromMe } from '../distances';
import styles from './markers.module.css';
import type { MapPerson, MapPlace } from './mergeMarkers';

export const PersonMarker = observer(function PersonMarker({ person }: { person: MapPerson }) {
  // `isNew` is decided when a person is first merged into the map and is then carried over from
  // one response to the next. Somebody first shown from the cache therefore stays without an
  // animation.
  const { userId, pinNumber, latitude, longitude, isNew } = person;
  const { location } = useServices();
  // An empty alias counts as no alias, because `||` is used below, so the nickname is shown then.
  const { avatar, alias, nickname, vipLevel, isVerified } = usePeople().get(userId);
  return (
    <Marker className={styles.person} isNew={isNew} testId={`user_marker_${userId}`}>
      <UserAvatar
        className={styles.face}
        avatar={avatar}
        size={37}
        userId={userId}
        pinNumber={pinNumber}
        distance={formatDistanceFromMe(location, latitude, longitude)}
        clickable
        name={alias || nickname}
      />
      <span className={styles.badge}>
        <VipBadge height={13} level={vipLevel} verified={isVerified} />
      </span>
    </Marker>
  );
});

export const PlaceMarker = observer(function PlaceMarker({ place }: { place: MapPlace }) {
  const { id, logoUrl, isNew, latitude, longitude } = place;
  // If this text is empty, the label below falls back to `places`, because `placeAt` has a gap
  // that only a distance can fill.
  const distance = formatDistanceFromMe(useServices().location, latitude, longitude);
  return (
    <Marker className={styles.place} isNew={isNew} testId={`club_marker_${id}`}>
      <Pressable
        className={styles.logo}
        press="none"
        label={distance ? t('placeAt', { x: distance }) : t('places')}
        onClick={() => openNamedRoute('/nearby_club_index', { clubId: id })}
      >
        <PlaceLogo url={logoUrl} size={44.7} />
      </Pressable>
      <AppImage className={styles.kind} source="asset" path="assets/images/icon_pub_15.svg" width={15} />
    </Marker>
  );
});

/** One of the user's own pins, which are extra positions on the map. */
export const PinMarker = observer(function PinMarker({ number }: { number: number }) {
  const { settings } = useServices();
  // This word becomes the end of the file name, as in `shadow_map_self_dark.webp`, so the picture
  // must exist for both themes.
  const theme = settings.isDark ? 'dark' : 'light';
  return (
    <Marker isNew testId={`shadow_marker_${number}`}>
      <AppImage
        source="asset"
        path={`assets/source/shadow_map_self_${theme}.webp`}
        width={42}
        height={50.65}
      />
    </Marker>
  );
});

/**
 * The state from which a new marker grows. Because of `fill: 'backwards'`, it also applies during
 * the 500 ms delay. Otherwise, the marker would show at full size, vanish and then grow. The whole
 * entrance ends after 500 + 500 = 1000 ms.
 */
const invisible = { transform: 'scale(0)' };
/** New markers grow to slightly more than their size and then shrink to it. */
const timing: KeyframeAnimationOptions = {
  delay: 500,
  duration: 500,
  fill: 'backwards',
  easing: 'cubic-bezier(0.175, 0.885, 0.32, 1.275)',
};

interface MarkerProps {
  isNew: boolean;
  className?: string;
  children: ReactNode;
  testId: string;
}

/** The container of a marker. If `isNew` is set, the marker appears with an animation. */
function Marker({ isNew, className, children, testId }: MarkerProps) {
  // The hook runs on every render and gets `isNew` as an argument, because React doesn't allow
  // hooks to be called conditionally.
  return (
    <div
      ref={useEntrance<HTMLDivElement>(isNew, invisible, timing)}
      className={className}
      data-testid={testId}
    >
      {children}
    </div>
  );
}
