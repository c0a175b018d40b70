import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { imUidOf } from '../accounts/users';
import type { Backend } from '../backend';
import { dateText } from '../formatting';
import { notFound, permissionDenied } from '../gateway/errors';
import { isDeleted } from './userStatus';

export function follow(backend: Backend, userId: number, other: number): void {
  const { users, relations, notices, messenger, now } = backend;
  const user = users.get(other);
  if (!user || isDeleted(user)) throw notFound('该用户不存在', 'User not found');
  if (relations.eitherBlocks(userId, other))
    throw permissionDenied('无法关注该用户', 'You can’t follow this user');
  if (userId === other || !relations.follows.add(userId, other)) return;
  // One notice a day is enough, even if somebody unfollows and follows again.
  notices.send({ kind: 'follow', from: userId, to: other, about: dateText(now()) }, (name) => ({
    zh: `${name} 关注了你`,
    en: `${name} followed you`,
  }));
  messenger.command(other, CmdType.SyncFollow, { imUid: imUidOf(userId) });
}

/** Removes a follower and updates the followed user's devices. Returns false if nobody was removed. */
export function removeFollower({ relations, messenger }: Backend, fan: number, followed: number): boolean {
  if (!relations.follows.remove(fan, followed)) return false;
  messenger.command(followed, CmdType.SyncUnFollow, { imUid: imUidOf(fan) });
  return true;
}
