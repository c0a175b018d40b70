/*
 * Turns a new user, a new club or a new post into messages for other users. Users and clubs take
 * the same path: a position and a sender go into one loop over all users, which selects receivers
 * by distance, setting and relation and sends each a command. Posts go to the author's followers
 * as notices instead. The code keeps no state of its own.
 */
import type { JsonObject } from '@bufbuild/protobuf';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { day } from './clock';
import type { Club } from './clubs';
import type { Notifying } from './notices';
import { maySee } from './postRules';
import type { Post } from './posts';
import { distanceKm } from './regions';
import type { User } from './users';
import { whereabouts } from './whereabouts';

const neighbourhoodKm = 3;

/** Introduces somebody who has just joined, once there is a face to show. */
export function announceUser(backend: Notifying, user: User): void {
  const place = whereabouts(backend, user);
  // A position is required because the distance to each neighbour is measured from it. A
  // registration exactly one `day` ago still passes, as only older ones are stopped.
  if (!place || user.settings.hiddenNearby || user.registeredAt < backend.now() - day) return;
  const { nickname, avatar } = user.profile;
  tellNeighbours(backend, user.id, place, CmdType.NewUser, {
    id: user.id,
    nickname,
    avatar: backend.media.address(avatar, 0, 300),
  });
}

export function announceClub(backend: Notifying, club: Club): void {
  const logo = backend.media.address(club.logo, 0, 300);
  tellNeighbours(backend, club.owner, club, CmdType.NewClub, { quonId: club.id, name: club.name, logo });
}

/** Tells the author's followers, as far as they may see it. */
export function announcePost(backend: Notifying, post: Post): void {
  const { users, relations, notices } = backend;
  // An angle bracket in the name would begin a link, and the message speaks for the product.
  const nickname = users.get(post.author)!.profile.nickname.replace(/[<>]/g, '');
  const link = `<uri=quonapp://post${post.video ? '/video' : ''}?id=${post.id}>`;
  const texts = {
    zh: `${nickname} 发布了新动态，${link}去看看</uri>`,
    en: `${nickname} posted something new. ${link}Have a look</uri>`,
  };
  for (const { from: follower } of relations.follows.to(post.author)) {
    if (maySee(backend, follower, post)) notices.tell('post', follower, post.author, post.id, texts);
  }
}

function tellNeighbours(
  { users, relations, messenger }: Notifying,
  from: number,
  where: { lat: number; lng: number },
  command: CmdType,
  param: JsonObject,
): void {
  for (const { id, settings } of users.all.values()) {
    const seen = users.presence(id);
    const wants = id !== from && settings.pushNewNearby && !relations.separated(id, from);
    // `seen` has to be tested before the distance, since a user may have no known presence. A
    // neighbour exactly 3 km away gets nothing.
    if (wants && seen && distanceKm(seen, where) < neighbourhoodKm) messenger.command(id, command, param);
  }
}
