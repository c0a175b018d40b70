/*
 * Carries out a follow or a like and tells the person concerned. Both functions store the relation
 * before they send the notice, and a follow also sends a `SyncFollow` command.
 */
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import type { Backend } from './backend';
import { hasEnded } from './people';
import { findPost } from './postRules';
import { notAllowed, notFound } from './refusal';
import { imUidOf } from './users';

/** What one person does to another, who hears of it. */
export function follow(backend: Backend, userId: number, other: number): void {
  const { users, relations, notices, messenger } = backend;
  const user = users.get(other);
  if (!user || hasEnded(user)) throw notFound('该用户不存在', 'This user does not exist');
  if (relations.separated(userId, other)) throw notAllowed('无法关注该用户', 'You can’t follow this user');
  // Following oneself is ignored without an error, and `add` isn't even called then. If `add`
  // returns false, neither a notice nor a command goes out.
  if (userId === other || !relations.follows.add(userId, other)) return;
  const name = users.get(userId)!.profile.nickname;
  notices.tell('follow', other, userId, '', { zh: `${name} 关注了你`, en: `${name} followed you` });
  messenger.command(other, CmdType.SyncFollow, { imUid: imUidOf(userId) });
}

export function likePost(backend: Backend, userId: number, postId: number): void {
  const post = findPost(backend, userId, postId);
  backend.posts.likes.add(userId, post.id);
  const name = backend.users.get(userId)!.profile.nickname;
  const texts = { zh: `${name} 赞了你的动态`, en: `${name} liked your post` };
  backend.notices.tell('like', post.author, userId, post.id, texts);
}
