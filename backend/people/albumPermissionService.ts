import type { ServiceImpl } from '@connectrpc/connect';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import type { AlbumPermission } from '@/api/schema/gen/user/v1/user_pb';
import { imUidOf, type User } from '../accounts/users';
import type { Backend } from '../backend';
import { callerOf } from '../gateway/authentication';
import { resourceExhausted } from '../gateway/errors';
import { pageOf } from '../gateway/pagination';
import type { Stores } from '../stores';
import { hasEnded, personCard, shownLevel } from './personCard';

const mostGrants = 200;

/** Whether somebody sees another's private album as it is, and not blurred. */
export function mayOpenAlbum({ relations }: Stores, viewer: number, { id, settings }: User): boolean {
  if (viewer === id) return true;
  const isAllowed = settings.openPrivateAlbum || relations.albumGrants.has(id, viewer);
  return isAllowed && !relations.eitherBlocks(id, viewer);
}

/** Shows somebody the album no longer. A phone that has it open hears of it. */
export function closeAlbum({ relations, messenger }: Backend, owner: number, guest: number): void {
  if (relations.albumGrants.remove(owner, guest))
    messenger.command(guest, CmdType.SyncProfile, { imUid: imUidOf(owner) });
}

/** Who may open one's private album. */
export function albumPermissionService(backend: Backend): Partial<ServiceImpl<typeof AlbumPermission>> {
  const { users, relations } = backend;
  return {
    getAllowedUserList({ last, size }, context) {
      const caller = callerOf(context);
      const grants = relations.albumGrants.from(caller.userId).filter(({ to }) => !hasEnded(users.get(to)!));
      const page = pageOf(grants, ({ at }) => at, last, size);
      return {
        list: page.list.map(({ to }) => {
          const user = users.get(to)!;
          return { ...personCard(backend, caller, user), vipLevel: shownLevel(backend, user) };
        }),
        nextLast: page.last,
      };
    },

    addAllowedUser({ allowedUserId }, context) {
      const { userId } = callerOf(context);
      const { albumGrants } = relations;
      if (!albumGrants.has(userId, allowedUserId) && albumGrants.countFrom(userId) >= mostGrants) {
        throw resourceExhausted(
          `最多授权${mostGrants}人`,
          `You can give access to up to ${mostGrants} people`,
        );
      }
      if (users.get(allowedUserId)) albumGrants.add(userId, allowedUserId);
      return {};
    },

    deleteAllowedUser({ allowedUserId }, context) {
      closeAlbum(backend, callerOf(context).userId, allowedUserId);
      return {};
    },
  };
}
