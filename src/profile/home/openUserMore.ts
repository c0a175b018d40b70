import { openNamedRoute } from '@/app/navigation/openNamedRoute';
import type { UserHomeController } from './UserHomeController';

/** Sharing his page, and everything else that can be done about him. */
export function openUserMore(home: UserHomeController): void {
  const { userId, isOwn, homepage } = home;
  const album = { isAlbumOpen: homepage?.allowedAlbumPermission, onAlbum: home.toggleAlbumAccess };
  void openNamedRoute('/user_user_share', { userId, ...(!isOwn && album) });
}
