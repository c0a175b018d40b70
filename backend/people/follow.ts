import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { imUidOf } from '../accounts/users';
import type { Backend } from '../backend';
import { dateText } from '../formatting';
import { notFound, permissionDenied } from '../gateway/errors';
import { hasEnded } from './personCard';

/** Lets one person follow another, who hears of it. */
export function follow(backend: Backend, userId: number, other: number): void {
  const { users, relations, notices, messenger, now } = backend;
  const user = users.get(other);
  if (!user || hasEnded(user)) throw notFound('该用户不存在', 'User not found');
  if (relations.eitherBlocks(userId, other))
    throw permissionDenied('无法关注该用户', 'You can’t follow this user');
  if (userId === other || !relations.follows.add(userId, other)) return;
  // Once a day, however often he changes his mind.
  notices.tell('follow', other, userId, dateText(now()), (name) => ({
    zh: `${name} 关注了你`,
    en: `${name} followed you`,
  }));
  messenger.command(other, CmdType.SyncFollow, { imUid: imUidOf(userId) });
}

/** Takes a fan away, and gives whether there was one. Phones that were told of him would go on counting him. */
export function endFollowing({ relations, messenger }: Backend, fan: number, followed: number): boolean {
  if (!relations.follows.remove(fan, followed)) return false;
  messenger.command(followed, CmdType.SyncUnFollow, { imUid: imUidOf(fan) });
  return true;
}
