import { shareUser } from '../share/shareUser';
import type { UserHomeController } from './UserHomeController';

/** Opens the menu of a user's page: sharing, album access, blocking, reporting and more. */
export function openUserMore({ userId, homepage, album }: UserHomeController): void {
  void shareUser(userId, {
    album: { isOpen: homepage?.allowedAlbumPermission ?? false, allow: album.allow },
  });
}
