import type { JsonObject } from '@bufbuild/protobuf';
import {
  FriendshipPurpose,
  SearchMbti,
  SearchRelationship,
  UserRole,
} from '@/api/schema/gen/search/v1/search_pb';
import type { GetProfileReply } from '@/api/schema/gen/user/v1/user_pb';

/** By which a user narrows the people shown nearby. Absent lists and bounds ask for nothing. */
export interface UserFilter {
  /** While it is off, no criterion applies. */
  isOpen: boolean;
  /** One column instead of a grid; no criterion. */
  isList: boolean;
  /** Only people who passed the face verification. */
  isFace: boolean;
  languages?: number[];
  roles?: number[];
  ageMin?: number;
  ageMax?: number;
  heightMin?: number;
  heightMax?: number;
  weightMin?: number;
  weightMax?: number;
  isOnline: boolean;
  isVerified: boolean;
  isVip: boolean;
  relationship?: number[];
  lookFor?: number[];
  constellation?: string[];
  mbti?: number[];
}

/** How far each range goes. */
export const filterRanges = { age: [18, 99], height: [120, 240], weight: [40, 200] } as const;

export const makeFilter = (): UserFilter => ({
  isOpen: false,
  isList: false,
  isFace: false,
  ageMin: 18,
  ageMax: 99,
  heightMin: 120,
  heightMax: 240,
  weightMin: 40,
  weightMax: 200,
  isOnline: false,
  isVerified: false,
  isVip: false,
});

/** What may stand in a kept filter, in its order. */
const kinds = {
  isOpen: 'boolean',
  isList: 'boolean',
  isFace: 'boolean',
  languages: 'list',
  roles: 'list',
  ageMin: 'number',
  ageMax: 'number',
  heightMin: 'number',
  heightMax: 'number',
  weightMin: 'number',
  weightMax: 'number',
  isOnline: 'boolean',
  isVerified: 'boolean',
  isVip: 'boolean',
  relationship: 'list',
  lookFor: 'list',
  constellation: 'list',
  mbti: 'list',
} as const satisfies Record<keyof UserFilter, string>;

const fields = Object.keys(kinds) as (keyof UserFilter)[];

/** Kept filters write "lookFor" as "look_for". */
const keptName = (field: string) => field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

export const filterToJson = (filter: UserFilter): JsonObject =>
  Object.fromEntries(fields.map((field) => [keptName(field), filter[field] ?? null]));

/** Nothing when somebody else has written there. */
export function filterFromJson(json: JsonObject): UserFilter | undefined {
  const entries = fields.map((field) => {
    const value = json[keptName(field)] ?? undefined;
    const missing = kinds[field] === 'boolean' ? false : undefined;
    const kind = Array.isArray(value) ? 'list' : typeof value;
    return { field, value: value ?? missing, isKnown: value === undefined || kind === kinds[field] };
  });
  if (!entries.every(({ isKnown }) => isKnown)) return undefined;
  return Object.fromEntries(entries.map(({ field, value }) => [field, value])) as unknown as UserFilter;
}

export const isSameFilter = (one: UserFilter, other: UserFilter) =>
  JSON.stringify(filterToJson(one)) === JSON.stringify(filterToJson(other));

/** Whether both find the same people, in whatever layout. */
export const findsTheSame = (one: UserFilter, other: UserFilter) =>
  isSameFilter(one, { ...other, isList: one.isList });

/** What a search for people is asked for. Only members choose whether they also see those who aren't here now. */
export function searchCriteria(filter: UserFilter, { vipLevel, shadowCount }: GetProfileReply) {
  const isMember = vipLevel !== 0 || shadowCount >= 5;
  const { isOpen, isOnline, isFace, isVerified, isVip, constellation, languages } = filter;
  const isActive = isMember ? (isOpen ? isOnline : undefined) : true;
  if (!isOpen) return { isActive };
  return {
    isActive,
    isFace,
    isVerified,
    isVip,
    ...boundsOf(filter, 'age'),
    ...boundsOf(filter, 'height'),
    ...boundsOf(filter, 'weight'),
    role: known(UserRole, filter.roles),
    relationship: known(SearchRelationship, filter.relationship),
    friendshipPurpose: known(FriendshipPurpose, filter.lookFor),
    mbti: known(SearchMbti, filter.mbti),
    zodiac: constellation && [...constellation],
    language: languages && [...languages],
  };
}

/** A range without limit also finds those who haven't said how tall they are. */
function boundsOf(filter: UserFilter, name: keyof typeof filterRanges) {
  const [least, most] = filterRanges[name];
  const low = filter[`${name}Min`] ?? least;
  const high = filter[`${name}Max`] ?? most;
  return low === least && high === most ? {} : { [`${name}Min`]: low, [`${name}Max`]: high };
}

/** An older or newer app may have kept numbers that this one doesn't know. */
const known = (values: object, numbers: readonly number[] | undefined) =>
  numbers?.filter((number) => number in values);

/** Who sees people nearby with their names and pictures, also far away and in any number. */
export const mayBrowseNearby = ({ isVerified, vipLevel, shadowCount }: GetProfileReply) =>
  isVerified || vipLevel !== 0 || shadowCount >= 5;
