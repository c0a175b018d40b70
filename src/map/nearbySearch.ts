import type { QueryNearbyUserReq } from '@/api/schema/gen/search/v1/search_pb';
import type { GetProfileReply } from '@/api/schema/gen/user/v1/user_pb';
import { type CriterionName, criteria, type RangeName, requiresMembership } from './filter/criteria';
import type { UserFilter } from './UserFilter';

/** Users with at least this many pins (extra positions on the map) may find the same people as members. */
const PINS_LIKE_MEMBERSHIP = 5;

/** Whether the user may find people who aren't active now. */
export const mayFindInactivePeople = ({ vipLevel, shadowCount }: GetProfileReply) =>
  vipLevel !== 0 || shadowCount >= PINS_LIKE_MEMBERSHIP;

/**
 * Whether the user may see everybody nearby. Other users see only the first few people, blurred and without
 * names.
 */
export const mayBrowseNearby = (profile: GetProfileReply) =>
  profile.isVerified || mayFindInactivePeople(profile);

type RequestFields = Partial<Omit<QueryNearbyUserReq, '$typeName' | '$unknown' | 'page' | 'pageSize'>>;

/**
 * Converts a filter to the fields of a search request. If the user's membership has ended, leaves out the
 * criteria that only members can use.
 */
export function toRequestFields(filter: UserFilter, profile: GetProfileReply): RequestFields {
  const findsOnlyActive = !mayFindInactivePeople(profile);
  if (!filter.isOpen) return { isActive: findsOnlyActive || undefined };
  const isMember = profile.vipLevel !== 0;
  let fields: RequestFields = {};
  for (const [name, criterionFields] of Object.entries(fieldsByCriterion(filter))) {
    const isAllowed = isMember || !requiresMembership(name as CriterionName);
    if (isAllowed) fields = { ...fields, ...criterionFields };
  }
  return { ...fields, isActive: findsOnlyActive || filter.isOnline };
}

/**
 * Converts each criterion to request fields, except `isOnline`, which also depends on the user's membership.
 */
const fieldsByCriterion = (
  filter: UserFilter,
): Record<Exclude<CriterionName, 'isOnline'>, RequestFields> => ({
  isFace: { isFace: filter.isFace },
  languages: { language: filter.languages },
  roles: { role: knownValues(filter.roles, criteria.roles.values) },
  age: rangeFields(filter, 'age'),
  height: rangeFields(filter, 'height'),
  weight: rangeFields(filter, 'weight'),
  isVerified: { isVerified: filter.isVerified },
  isVip: { isVip: filter.isVip },
  relationship: { relationship: knownValues(filter.relationship, criteria.relationship.values) },
  lookFor: { friendshipPurpose: knownValues(filter.lookFor, criteria.lookFor.values) },
  constellation: { zodiac: knownValues(filter.constellation, criteria.constellation.values) },
  mbti: { mbti: knownValues(filter.mbti, criteria.mbti.values) },
});

/** Removes unknown values, which another version of the app may have stored. */
const knownValues = <Value>(chosen: readonly unknown[] | undefined, known: readonly Value[]) =>
  chosen && known.filter((value) => chosen.includes(value));

/** Leaves out an unlimited range, which would exclude people without a height or weight in their profile. */
function rangeFields(filter: UserFilter, name: RangeName): RequestFields {
  const [min, max] = criteria[name].limits;
  const low = filter[`${name}Min`] ?? min;
  const high = filter[`${name}Max`] ?? max;
  const isUnlimited = low === min && high === max;
  return isUnlimited ? {} : { [`${name}Min`]: low, [`${name}Max`]: high };
}
