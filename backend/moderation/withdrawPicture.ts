import { PostStatus } from '@/api/schema/gen/feed/v1/feed_pb';
import { ClubStatus } from '@/api/schema/gen/search/v1/search_pb';
import type { User } from '../accounts/users';
import type { WithNotices } from '../notices/notices';
import type { Place } from '../places/places';
import { deleteComment } from '../posts/deleteComment';
import { filesOf } from '../posts/posts';
import type { Reviews } from './reviews';

/**
 * Removes a rejected picture from everything that contains it, and notifies the user. Otherwise, the picture
 * would still appear to be under review.
 */
export function withdrawPicture(reviews: Reviews, backend: WithNotices, owner: User, path: string): void {
  removeFromProfile(reviews, backend, owner, path);
  rejectPosts(reviews, backend, owner, path);
  rejectPlaces(reviews, backend, path);
  deleteComments(reviews, backend, owner, path);
}

function removeFromProfile(
  reviews: Reviews,
  { media, users }: WithNotices,
  { id, profile, approvedAvatar = '' }: User,
  path: string,
): void {
  const { avatar, backgroundImage, privateAlbum } = profile;
  if (avatar === path) {
    const nextAvatar = media.isApproved(approvedAvatar) ? approvedAvatar : '';
    // The previous avatar was hidden from others when the user replaced it with the rejected one.
    media.unrestrict([nextAvatar]);
    users.patchProfile(id, { avatar: nextAvatar });
    reviews.notify(id, {
      zh: '你的头像未通过审核，请换一张照片。<uri=quonapp://setting/edit>去更换</uri>',
      en: 'Your avatar wasn’t approved. Please choose another photo. <uri=quonapp://setting/edit>Change it</uri>',
    });
  } else if ([backgroundImage, ...privateAlbum].includes(path)) {
    users.patchProfile(id, {
      backgroundImage: backgroundImage === path ? '' : backgroundImage,
      privateAlbum: privateAlbum.filter((photo) => photo !== path),
    });
    reviews.notify(id, {
      zh: '你主页上的一张图片未通过审核，已被移除。<uri=quonapp://setting/edit>去更换</uri>',
      en: 'A photo on your profile wasn’t approved and was removed. <uri=quonapp://setting/edit>Replace it</uri>',
    });
  }
}

function rejectPosts(reviews: Reviews, { posts }: WithNotices, { id }: User, path: string): void {
  for (const post of posts.of(id)) {
    if (post.status !== PostStatus.SENSITIVE && filesOf(post).includes(path))
      reviews.decide('post', post.id, false);
  }
}

/**
 * Removes the picture from all places. Also rejects new places and suggested changes that contain the
 * picture, because the approval of a place or a change also approves its pictures.
 */
function rejectPlaces(reviews: Reviews, { places }: WithNotices, path: string): void {
  const isShownIn = (version: Partial<Place> = {}) => [version.logo, version.cover].includes(path);
  for (const [id, { changes }] of [...places.corrections.entries()])
    if (isShownIn(changes)) reviews.decide('correction', id, false);
  for (const { id, status, logo, cover, changes } of [...places.all.values()]) {
    if (!isShownIn({ logo, cover }) && !isShownIn(changes)) continue;
    places.all.patch(id, { logo: logo === path ? '' : logo, cover: cover === path ? '' : cover });
    if (status !== ClubStatus.OFFLINE) reviews.decide('place', id, false);
  }
}

function deleteComments(reviews: Reviews, backend: WithNotices, { id }: User, path: string): void {
  for (const comment of backend.posts.commentsBy(id)) {
    if (comment.image !== path) continue;
    deleteComment(backend, comment);
    reviews.notify(id, {
      zh: '你的评论因图片未通过审核，已被删除。',
      en: 'Your comment was deleted because its picture wasn’t approved.',
    });
  }
}
