import { BodyType, UserRole } from '@/api/schema/gen/user/v1/user_pb';

/** A person as the signed-in user sees them. Each field is empty until a reply contains it. */
export interface Person {
  /** 0 while only the person's IM account is known. */
  readonly userId: number;
  readonly imUid: string;
  readonly isSelf: boolean;
  readonly nickname: string;
  /** A private name that the signed-in user has given this person. */
  readonly alias: string;
  readonly avatar: string;
  /** The cover picture of the person's page. Empty for the default one. */
  readonly backgroundImage: string;
  readonly intro: string;
  /** Also 0 for members who hide their membership. */
  readonly vipLevel: number;
  /** Also true for members who hide their membership. */
  readonly isMember: boolean;
  readonly isVerified: boolean;
  readonly isDeleted: boolean;
  /** The account is deleted or temporarily suspended. */
  readonly isUnavailable: boolean;
  readonly age: number;
  readonly height: number;
  readonly weight: number;
  readonly role: UserRole;
  readonly bodyType: BodyType;
  /** Empty if the person or the signed-in user hides their position. */
  readonly distance: string;
  readonly hiddenLocation: boolean;
  readonly isOnline: boolean;
  readonly onlineTime: string;
  readonly hiddenOnline: boolean;
  /** The signed-in user follows this person. */
  readonly isFollowing: boolean;
  /** This person follows the signed-in user. */
  readonly isFollower: boolean;
  /** The signed-in user blocks this person. */
  readonly isBlocking: boolean;
  /** This person blocks the signed-in user. */
  readonly isBlocked: boolean;
  /** This person has given the signed-in user access to their private album. */
  readonly albumPermission: boolean;
}

export const emptyPerson: Person = {
  userId: 0,
  imUid: '',
  isSelf: false,
  nickname: '',
  alias: '',
  avatar: '',
  backgroundImage: '',
  intro: '',
  vipLevel: 0,
  isMember: false,
  isVerified: false,
  isDeleted: false,
  isUnavailable: false,
  age: 0,
  height: 0,
  weight: 0,
  role: UserRole.Hidden,
  bodyType: BodyType.HiddenBodyType,
  distance: '',
  hiddenLocation: false,
  isOnline: false,
  onlineTime: '',
  hiddenOnline: false,
  isFollowing: false,
  isFollower: false,
  isBlocking: false,
  isBlocked: false,
  albumPermission: false,
};

type DerivedField = 'isSelf' | 'isMember';

type PersonFields = Partial<Omit<Person, DerivedField>>;

/** A person in a reply from the server. Some replies use other names for the same fields. */
export type PersonReply = PersonFields & {
  readonly uid?: string;
  readonly remark?: string;
  readonly verified?: boolean;
  readonly isInvalid?: boolean;
  readonly isActive?: boolean;
  readonly showVip?: boolean;
};

/**
 * The data that the app stores about a person. Unlike `Person`, it contains the real `vipLevel` of members
 * who hide their level.
 */
export type PersonEntity = PersonFields & Pick<PersonReply, 'showVip'>;

const { isSelf: _isSelf, isMember: _isMember, ...facts } = emptyPerson;
const fields = [...Object.keys(facts), 'showVip'] as (keyof PersonEntity)[];

/** The names that some replies use for these fields. */
const otherNames: Partial<Record<keyof PersonEntity, keyof PersonReply>> = {
  imUid: 'uid',
  alias: 'remark',
  isVerified: 'verified',
  isDeleted: 'isInvalid',
  isOnline: 'isActive',
};

/** Picks the fields of a person from a reply. Fields that the reply doesn't contain are left out. */
export function toPersonEntity(reply: PersonReply): PersonEntity {
  const entity: Record<string, unknown> = {};
  for (const field of fields) {
    const value = reply[field] ?? reply[otherNames[field] ?? field];
    if (value !== undefined) entity[field] = value;
  }
  // Some replies contain only a label such as "Online" or "3 hr ago". Labels with digits mean that the person
  // is offline.
  if (reply.onlineTime !== undefined) entity.isOnline ??= /^\D+$/.test(reply.onlineTime);
  return entity;
}

export function toPerson({ showVip = true, ...entity }: PersonEntity, ownId: number): Person {
  const level = entity.vipLevel ?? 0;
  return {
    ...emptyPerson,
    ...entity,
    vipLevel: showVip ? level : 0,
    isMember: level > 0,
    isSelf: entity.userId !== undefined && entity.userId === ownId,
  };
}
