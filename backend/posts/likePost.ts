/*
 * Stores a like and notifies the author. For a forward, findPost returns the original post, so
 * both concern the original.
 */
import type { Backend } from '../backend';
import { findPost } from './permissions';

export function likePost(backend: Backend, userId: number, postId: number): void {
  const post = findPost(backend, userId, postId);
  backend.posts.likes.add(userId, post.id);
  backend.notices.send({ kind: 'like', from: userId, to: post.author, about: post.id }, (name) => ({
    zh: `${name} 赞了你的动态`,
    en: `${name} liked your post`,
  }));
}
