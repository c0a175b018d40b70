import { compareStructural } from 'mobx';
import type { UnconfirmedWrite } from './conflicts';
import type { ProfileChanges } from './mutations';
import { photoKey } from './photoKey';

/**
 * Returns the fields of the server's profile that another device has changed and this phone would overwrite.
 */
export function remotelyChangedFields(
  profile: ProfileChanges,
  changes: ProfileChanges,
  { confirmedValue = {}, unconfirmedValues }: UnconfirmedWrite,
): ProfileChanges {
  const known = [confirmedValue, ...unconfirmedValues, changes] as ProfileChanges[];
  const isChangedRemotely = (field: keyof ProfileChanges) =>
    field in changes &&
    field in (confirmedValue as ProfileChanges) &&
    !known.some((values) => isSameValue(field, values[field], profile[field]));
  const changedFields = Object.entries(profile).filter(([field]) =>
    // `isFace` tells whether the avatar shows a face, so it changes together with the avatar.
    isChangedRemotely(field === 'isFace' ? 'avatar' : (field as keyof ProfileChanges)),
  );
  return Object.fromEntries(changedFields);
}

function isSameValue(field: keyof ProfileChanges, one: unknown, other: unknown): boolean {
  // Signed URLs differ from reply to reply, so pictures are compared by their file names.
  const isPicture = field === 'avatar' || field === 'backgroundImage';
  if (isPicture && typeof one === 'string' && typeof other === 'string')
    return photoKey(one) === photoKey(other);
  return compareStructural(one, other);
}
