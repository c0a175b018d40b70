import { imUidOf } from '../accounts/users';
import type { Backend } from '../backend';
import { mayOpenAlbum } from '../people/albumPermissionService';
import { maySee, visiblePost } from '../posts/permissions';
import { filesOf } from '../posts/posts';
import { chatBucket } from './media';

/** Whether a user may open a file now. Once this becomes false, earlier signed URLs stop working. */
export function mayOpen(backend: Backend, viewer: number, path: string): boolean {
  const object = backend.media.objects.get(path);
  if (!object) return false;
  if (object.owner === viewer) return true;
  if (path.startsWith(`${chatBucket}/`)) return backend.messenger.files.mayOpen(imUidOf(viewer), path);
  if (object.review !== 'approved') return false;
  return !object.restricted || isShownTo(backend, viewer, path, object.owner);
}

/** Whether a user sees the file in the profile, posts or comments of its owner. */
function isShownTo(backend: Backend, viewer: number, path: string, ownerId: number): boolean {
  const { users, posts } = backend;
  const owner = users.getExisting(ownerId);
  const { avatar, backgroundImage, privateAlbum } = owner.profile;
  if (avatar === path || backgroundImage === path) return true;
  if (privateAlbum.includes(path) && mayOpenAlbum(backend, viewer, owner)) return true;
  const isInPost = posts
    .of(ownerId)
    .some((post) => filesOf(post).includes(path) && maySee(backend, viewer, post));
  const isInComment = posts
    .commentsBy(ownerId)
    .some(({ image, postId }) => image === path && visiblePost(backend, viewer, postId) !== undefined);
  return isInPost || isInComment;
}
