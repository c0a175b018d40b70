/*
 * Decides who may open a user's private album, and lets the owner list, add and remove guests. A
 * grant leads from the owner to the guest, and `mayOpenAlbum` reads the same grants that the
 * service changes. Removal goes through `lockAlbum`, so that the guest's phone hears of it, while
 * adding a guest sends no command.
 */
import type { ServiceImpl } from '@connectrpc/connect';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import type { AlbumPermission } from '@/api/schema/gen/user/v1/user_pb';
import { imUidOf, type User } from '../accounts/users';
import type { Backend } from '../backend';
import { callerOf } from '../gateway/authentication';
import { resourceExhausted } from '../gateway/errors';
import { pageOf } from '../gateway/pagination';
import type { Stores } from '../stores';
import { userCard, visibleVipLevel } from './userCard';
import { isDeleted } from './userStatus';

const MAX_GRANTS = 200;

/** Whether a user may see another user's private album. All others get blurred photos. */
export function mayOpenAlbum({ relations }: Stores, viewer: number, { id, settings }: User): boolean {
  // Comes first, so that owners see their own album whatever their settings are.
  if (viewer === id) return true;
  const isAllowed = settings.openPrivateAlbum || relations.albumGrants.has(id, viewer);
  // A block in either direction outweighs both a grant and an album that is open to everybody.
  return isAllowed && !relations.eitherBlocks(id, viewer);
}

/**
 * Revokes a user's access to a private album. Also updates the user's phone, which may be showing the album.
 */
export function lockAlbum({ relations, messenger }: Backend, owner: number, guest: number): void {
  // Sends the command only if there was a grant to remove.
  if (relations.albumGrants.remove(owner, guest))
    messenger.command(guest, CmdType.SyncProfile, { imUid: imUidOf(owner) });
}

export function albumPermissionService(backend: Backend): Partial<ServiceImpl<typeof AlbumPermission>> {
  const { users, relations } = backend;
  return {
    getAllowedUserList({ last, size }, context) {
      const caller = callerOf(context);
      // Deleted users are dropped before the list is cut into pages, so they don't take up places
      // on a page.
      const grants = relations.albumGrants
        .from(caller.userId)
        .filter(({ to }) => !isDeleted(users.getExisting(to)));
      // The time of the grant marks the position: the app sends `nextLast` back as `last` to get
      // the following page.
      const page = pageOf(grants, ({ at }) => at, last, size);
      return {
        list: page.list.map(({ to }) => {
          const user = users.getExisting(to);
          return { ...userCard(backend, caller, user), vipLevel: visibleVipLevel(backend, user) };
        }),
        nextLast: page.last,
      };
    },

    addAllowedUser({ allowedUserId }, context) {
      const { userId } = callerOf(context);
      const { albumGrants } = relations;
      // Adding an existing guest again succeeds even at the limit. With 199 grants a new guest
      // still fits, with 200 the request fails.
      if (!albumGrants.has(userId, allowedUserId) && albumGrants.countFrom(userId) >= MAX_GRANTS) {
        throw resourceExhausted(
          `最多授权${MAX_GRANTS}人`,
          `You can give access to up to ${MAX_GRANTS} people`,
        );
      }
      // An unknown id is ignored without an error. The list above looks up the user of every
      // grant, so grants must lead to existing users.
      if (users.get(allowedUserId)) albumGrants.add(userId, allowedUserId);
      return {};
    },

    deleteAllowedUser({ allowedUserId }, context) {
      lockAlbum(backend, callerOf(context).userId, allowedUserId);
      return {};
    },
  };
}
