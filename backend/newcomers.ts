import type { JsonObject } from '@bufbuild/protobuf';
import { CmdType } from '@/api/schema/gen/im/v1/im_pb';
import type { Backend } from './backend';
import { day } from './clock';
import type { Club } from './clubs';
import { distanceKm } from './regions';
import type { User } from './users';

const neighbourhoodKm = 3;

/** Introduces somebody who has just joined, once there is a face to show. */
export function announceUser(backend: Backend, user: User): void {
  const seen = backend.users.presence(user.id);
  if (!seen || user.registeredAt < backend.now() - day) return;
  const { nickname, avatar } = user.profile;
  tellNeighbours(backend, user.id, seen, CmdType.NewUser, {
    id: user.id,
    nickname,
    avatar: backend.media.address(avatar, 0, 300),
  });
}

export function announceClub(backend: Backend, club: Club): void {
  const logo = backend.media.address(club.logo, 0, 300);
  tellNeighbours(backend, club.owner, club, CmdType.NewClub, { quonId: club.id, name: club.name, logo });
}

function tellNeighbours(
  { users, relations, messenger }: Backend,
  from: number,
  where: { lat: number; lng: number },
  command: CmdType,
  param: JsonObject,
): void {
  for (const { id, settings } of users.all.values()) {
    const seen = users.presence(id);
    const wants = id !== from && settings.pushNewNearby && !relations.separated(id, from);
    if (wants && seen && distanceKm(seen, where) < neighbourhoodKm) messenger.command(id, command, param);
  }
}
