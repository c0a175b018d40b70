import { compareStructural } from 'mobx';
import type { ApplyClubReq } from '@/api/schema/gen/club/v1/club_pb';

interface PlaceVersions {
  /** The version that the user started to edit. */
  base: ApplyClubReq;
  mine: ApplyClubReq;
  /** The latest version from the server, which other users may have edited. */
  theirs: ApplyClubReq;
}

type Field = keyof ApplyClubReq;

/** These fields describe one location, so they are never taken from different versions. */
const locationFields: readonly Field[] = ['lat', 'lng', 'locationAddress'];

/** Merges two edited versions of a place. If both have changed a field, the user's own change wins. */
export function mergePlaceVersions({ base, mine, theirs }: PlaceVersions): ApplyClubReq {
  const isMine = (field: Field) => !compareStructural(mine[field], base[field]);
  const isLocationMine = locationFields.some(isMine);
  const myFields = (Object.keys(mine) as Field[]).filter((field) =>
    locationFields.includes(field) ? isLocationMine : isMine(field),
  );
  return { ...theirs, ...Object.fromEntries(myFields.map((field) => [field, mine[field]])) };
}
