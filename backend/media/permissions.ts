import { imUidOf } from '../accounts/users';
import type { Backend } from '../backend';
import { mayOpenAlbum } from '../people/albumPermissionService';
import { maySee, visiblePost } from '../posts/permissions';
import { filesOf } from '../posts/posts';
import { chatBucket } from './media';

/** Whether a user may open a file now. Addresses that were signed earlier stop working when this becomes false. */
export function mayOpen(backend: Backend, viewer: number, path: string): boolean {
  const { media, messenger, users, posts } = backend;
  const object = media.objects.get(path);
  if (!object || object.owner === viewer) return object !== undefined;
  // Files in chats are only for the people in the chat. All other files become public with their approval.
  if (path.startsWith(`${chatBucket}/`)) return messenger.files.mayOpen(imUidOf(viewer), path);
  if (object.review !== 'approved' || !object.restricted) return object.review === 'approved';
  const owner = users.get(object.owner)!;
  const { avatar, backgroundImage, privateAlbum } = owner.profile;
  return (
    [avatar, backgroundImage].includes(path) ||
    (privateAlbum.includes(path) && mayOpenAlbum(backend, viewer, owner)) ||
    posts.of(owner.id).some((post) => filesOf(post).includes(path) && maySee(backend, viewer, post)) ||
    posts
      .commentsBy(owner.id)
      .some(({ image, postId }) => image === path && visiblePost(backend, viewer, postId) !== undefined)
  );
}
