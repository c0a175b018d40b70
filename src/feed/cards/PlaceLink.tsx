/*
 * Draws a tappable row with the logo, name and address of a place. A tap opens the
 * `/nearby_club_index` route with the place's `clubId`. The caller passes the class names, so each
 * screen can lay out the row differently.
 */
import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import { Pressable } from '@/ui_kit/buttons/Pressable';
import { PlaceLogo } from '@/ui_kit/images/PlaceLogo';
import type { PostPlace } from '../store/Post';

interface PlaceLinkProps {
  place: PostPlace;
  className?: string;
  /** The CSS class of the element that contains the name and the address. */
  textsClassName?: string;
}

export const PlaceLink = ({ place, className, textsClassName }: PlaceLinkProps) => (
  <Pressable
    className={className}
    onClick={() => openNamedRoute('/nearby_club_index', { clubId: place.clubId })}
  >
    <PlaceLogo url={place.logoUrl} size={34} />
    <span className={textsClassName}>
      <b>{place.name}</b>
      <span>{place.locationAddress}</span>
    </span>
  </Pressable>
);
