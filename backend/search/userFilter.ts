/*
 * Decides whether a user meets the criteria of a search request, such as age, height or zodiac
 * sign. `matchesFilter` goes through the names in the `matchers` table and passes the requested
 * values to `matches`, which skips criteria that aren't set and calls the matcher for the others.
 * A user has to meet all criteria that are set.
 */
import type { Message } from '@bufbuild/protobuf';
import { type QueryNearbyUserReq, SearchRelationship } from '@/api/schema/gen/search/v1/search_pb';
import { Relationship } from '@/api/schema/gen/user/v1/user_pb';
import type { User } from '../accounts/users';
import { ageOn, zodiacOf } from '../people/birthday';
import { visibleVipLevel } from '../people/userCard';
import { isOnline, isVerified } from '../people/userStatus';
import type { Stores } from '../stores';

/**
 * Fields are removed from the request type instead of being listed. A new field in the API thus
 * becomes a criterion, and `matchers` doesn't compile until it has an entry for it.
 */
type Criteria = Omit<
  QueryNearbyUserReq,
  keyof Message | 'page' | 'pageSize' | 'hiddenOnline' | 'lat' | 'lng'
>;

/** Criteria that all searches for users share. 0, false and empty lists match everybody. */
export type UserFilter = Omit<Criteria, 'isActive'> & Partial<Criteria>;

/** The API has different codes for relationships in searches and in profiles. */
const relationshipInProfile: Record<SearchRelationship, Relationship> = {
  [SearchRelationship.RalationshipHidden]: Relationship.RELATIONSHIP_UNSPECIFIED,
  [SearchRelationship.InDating]: Relationship.IN_DATING,
  [SearchRelationship.InLove]: Relationship.IN_LOVE,
  [SearchRelationship.Open]: Relationship.OPEN,
  [SearchRelationship.Single]: Relationship.SINGLE,
};

const matchers: {
  [Name in keyof Criteria]: (user: User, wanted: Criteria[Name], stores: Stores) => boolean;
} = {
  role: ({ profile }, roles) => roles.includes(profile.role),
  // Matchers for flags ignore the wanted value, because they only run when it is true.
  isFace: ({ profile }) => profile.isFace,
  isActive: (user, _, stores) => isOnline(stores, user),
  isVerified: (user) => isVerified(user),
  // Users who hide their VIP badge don't match this filter.
  isVip: (user, _, stores) => visibleVipLevel(stores, user) > 0,
  ageMin: ({ profile }, least, { now }) => ageOn(profile.birthday, now()) >= least,
  ageMax: ({ profile }, most, { now }) => ageOn(profile.birthday, now()) <= most,
  // Limits are inclusive. A height of 0 in a profile fails a minimum of 175 but passes a maximum
  // of 175.
  heightMin: ({ profile }, least) => profile.height >= least,
  heightMax: ({ profile }, most) => profile.height <= most,
  weightMin: ({ profile }, least) => profile.weight >= least,
  weightMax: ({ profile }, most) => profile.weight <= most,
  relationship: ({ profile }, wanted) =>
    wanted.some((item) => relationshipInProfile[item] === profile.relationship),
  // One purpose in common is enough.
  friendshipPurpose: ({ profile }, wanted) => profile.friendshipPurpose.some((item) => wanted.includes(item)),
  zodiac: ({ profile }, signs) => signs.includes(zodiacOf(profile.birthday).key),
  language: ({ profile }, wanted) => profile.language.some((item) => wanted.includes(item)),
  mbti: ({ profile }, types) => types.some((type: number) => type === profile.mbti),
};

export const matchesFilter = (stores: Stores, filter: UserFilter, user: User): boolean =>
  (Object.keys(matchers) as (keyof Criteria)[]).every((name) => matches(name, filter[name], user, stores));

function matches<Name extends keyof Criteria>(
  name: Name,
  wanted: Criteria[Name] | undefined,
  user: User,
  stores: Stores,
): boolean {
  // An empty array is truthy in JavaScript, so lists need a check of their own.
  const matchesEverybody = Array.isArray(wanted) ? wanted.length === 0 : !wanted;
  if (wanted === undefined || matchesEverybody) return true;
  return matchers[name](user, wanted, stores);
}
