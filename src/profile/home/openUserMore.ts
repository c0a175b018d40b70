import { shareUser } from '../share/shareUser';
import type { UserHomeController } from './UserHomeController';

/** Opens the menu of a user's page: sharing, album access, blocking, reporting and more. */
export function openUserMore({ profile, album }: UserHomeController): void {
  void shareUser(profile.userId, {
    album: { isOpen: profile.details?.allowedAlbumPermission ?? false, allow: album.allow },
  });
}
