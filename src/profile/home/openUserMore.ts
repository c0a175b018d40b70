import { shareUser } from '../share/shareUser';
import type { UserHomeController } from './UserHomeController';

/** Sharing his page, and everything else that can be done about him. */
export function openUserMore({ userId, homepage, album }: UserHomeController): void {
  void shareUser(userId, {
    album: { isOpen: homepage?.allowedAlbumPermission ?? false, allow: album.allow },
  });
}
