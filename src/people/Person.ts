/** Somebody, as the signed-in user may see him. What nobody has told yet is empty. */
export interface Person {
  /** 0 as long as only his IM account is known. */
  readonly userId: number;
  readonly imUid: string;
  /** He is the signed-in user. */
  readonly isSelf: boolean;
  readonly nickname: string;
  /** The signed-in user's own name for him. */
  readonly alias: string;
  readonly avatar: string;
  /** The picture at the top of his page; empty for the app's own. */
  readonly backgroundImage: string;
  readonly intro: string;
  /** 0 also for members who hide that they are. */
  readonly vipLevel: number;
  readonly isMember: boolean;
  readonly isVerified: boolean;
  /** His account has ended. */
  readonly isInvalid: boolean;
  /** He can't be visited, perhaps only for a while. */
  readonly isShut: boolean;
  readonly age: number;
  readonly height: number;
  readonly weight: number;
  readonly role: number;
  readonly bodyType: number;
  /** Empty when either of the two hides where he is. */
  readonly distance: string;
  readonly hiddenLocation: boolean;
  readonly isOnline: boolean;
  readonly onlineTime: string;
  readonly hiddenOnline: boolean;
  /** The signed-in user follows him. */
  readonly isFollowing: boolean;
  /** He follows the signed-in user. */
  readonly isFollower: boolean;
  /** The signed-in user blocks him. */
  readonly isBlocking: boolean;
  /** He blocks the signed-in user. */
  readonly isBlocked: boolean;
  /** He shows the signed-in user his private album, whoever else may see it. */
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
  isInvalid: false,
  isShut: false,
  age: 0,
  height: 0,
  weight: 0,
  role: 0,
  bodyType: 0,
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

/** These follow from the others. */
type Derived = 'isSelf' | 'isMember';

type Facts = Partial<Omit<Person, Derived>>;

/** A person in any reply of the back end, which has several names for the same thing. */
export type PersonReply = Facts & {
  readonly uid?: string;
  readonly remark?: string;
  readonly verified?: boolean;
  readonly isActive?: boolean;
  readonly showVip?: boolean;
};

/** What is known of somebody: of a member who hides it, also that he is one. */
export type PersonEntity = Facts & Pick<PersonReply, 'showVip'>;

const { isSelf: _isSelf, isMember: _isMember, ...facts } = emptyPerson;
const fields = [...Object.keys(facts), 'showVip'] as (keyof PersonEntity)[];

const otherNames = { imUid: 'uid', alias: 'remark', isVerified: 'verified', isOnline: 'isActive' } as const;

/** Replies carry much else, and only what they do carry counts. */
export function personEntityOf(reply: PersonReply): PersonEntity {
  const entity: Record<string, unknown> = {};
  for (const field of fields) {
    const value = reply[field] ?? reply[otherNames[field as keyof typeof otherNames]];
    if (value !== undefined) entity[field] = value;
  }
  // Some replies tell only when he was there: "3 hr ago" isn't now.
  if (reply.onlineTime !== undefined) entity.isOnline ??= /^\D+$/.test(reply.onlineTime);
  return entity;
}

export function personOf({ showVip = true, ...entity }: PersonEntity, ownId: number): Person {
  const level = entity.vipLevel ?? 0;
  return {
    ...emptyPerson,
    ...entity,
    vipLevel: showVip ? level : 0,
    isMember: level > 0,
    isSelf: entity.userId !== undefined && entity.userId === ownId,
  };
}
