/*
 * Tells other users about a new user, place or post, and about a lost follower. New users and
 * places reach people nearby as commands, without the check for repeats that `Notices` makes.
 * Posts and unfollowing go through `notices.send`, which skips repeats and checks the receiver's
 * settings and blocks, so the functions here only choose receivers, texts and the `about` value
 * that makes an action unique.
 */
import type { JsonObject } from '@bufbuild/protobuf';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { ANYBODY, type User } from '../accounts/users';
import { DAY } from '../clock';
import { dateText } from '../formatting';
import { pictureWidths } from '../media/media';
import { visiblePosition } from '../people/visiblePosition';
import type { Place } from '../places/places';
import { distanceKm, type Position } from '../places/regions';
import { maySee } from '../posts/permissions';
import type { Post } from '../posts/posts';
import type { WithNotices } from './notices';

const NEARBY_KM = 3;

/**
 * Notifies users nearby of a new user. The notification shows the avatar, so call this only after the avatar
 * has been approved.
 */
export function announceUser(backend: WithNotices, user: User): void {
  const place = visiblePosition(backend, user);
  const { hiddenNearby, hiddenMap } = user.settings;
  if (!place || hiddenNearby || hiddenMap || user.registeredAt < backend.now() - DAY) return;
  const { nickname, avatar } = user.profile;
  notifyNearby(backend, user.id, place, CmdType.NewUser, {
    id: user.id,
    nickname,
    avatar: backend.media.urlOf(avatar, ANYBODY, pictureWidths.preview),
  });
}

/**
 * Notifies users near a new place, measured from the place's own coordinates. The owner counts as
 * the sender, so the owner and users with a block between them are left out.
 */
export function announcePlace(backend: WithNotices, place: Place): void {
  const logo = backend.media.urlOf(place.logo, ANYBODY, pictureWidths.preview);
  notifyNearby(backend, place.owner, place, CmdType.NewClub, { quonId: place.id, name: place.name, logo });
}

/** Notifies followers and mentioned users of a post, if they may see it. */
export function announcePost(backend: WithNotices, post: Post): void {
  const { relations, notices } = backend;
  const { id, author } = post;
  const followers = relations.follows.to(author).map(({ from }) => from);
  const mentioned = Object.values(post.mentions);
  const isReader = (userId: number) => maySee(backend, userId, post);
  const link = `<uri=quonapp://post${post.video ? '/video' : ''}?id=${id}>`;
  for (const to of followers.filter(isReader)) {
    notices.send({ kind: 'post', from: author, to, about: id }, (name) => ({
      zh: `${name} 发布了新动态，${link}去看看</uri>`,
      en: `${name} posted something new. ${link}Take a look</uri>`,
    }));
  }
  // A mentioned follower gets two notices, because the kinds differ. The prefix in `about` keeps
  // post 12 apart from a plain 12 under the same kind: author 5 and reader 7 give the key `reply
  // 5>7 post-12`. Two names for the same user also give that key, so the second is dropped.
  for (const to of mentioned.filter(isReader)) {
    notices.send({ kind: 'reply', from: author, to, about: `post-${id}` }, (name) => ({
      zh: `${name} 在动态中提到了你`,
      en: `${name} mentioned you in a post`,
    }));
  }
}

/** Notifies a user that `userId` no longer follows them, with a link to that user's profile. */
export function announceUnfollowing({ notices, now }: WithNotices, userId: number, followed: number): void {
  const link = `<uri=quonapp://user?id=${userId}>`;
  // Unfollowing again is reported only once `dateText` returns another text, as it is part of the
  // key.
  notices.send({ kind: 'unfollow', from: userId, to: followed, about: dateText(now()) }, (name) => ({
    zh: `${link}${name}</uri> 取消了对你的关注`,
    en: `${link}${name}</uri> unfollowed you`,
  }));
}

function notifyNearby(
  { users, relations, messenger }: WithNotices,
  from: number,
  place: Position,
  command: CmdType,
  param: JsonObject,
): void {
  for (const { id, settings } of users.all.values()) {
    const presence = users.presence(id);
    const isNearby = presence !== undefined && distanceKm(presence, place) < NEARBY_KM;
    const isInterested = id !== from && settings.pushNewNearby && !relations.eitherBlocks(id, from);
    if (isNearby && isInterested) messenger.command(id, command, param);
  }
}
