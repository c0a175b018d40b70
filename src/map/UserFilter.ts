import type { JsonObject, JsonValue } from '@bufbuild/protobuf';
import type { QueryNearbyUserReq } from '@/api/schema/gen/search/v1/search_pb';
import type { GetProfileReply } from '@/api/schema/gen/user/v1/user_pb';
import { type CriterionName, criteria, requiresMembership } from './filter/criteria';

type Criteria = typeof criteria;
type Kind<Name extends CriterionName> = Criteria[Name]['kind'];
type NameOfKind<Wanted> = {
  [Name in CriterionName]: Kind<Name> extends Wanted ? Name : never;
}[CriterionName];

export type SwitchName = NameOfKind<'switch'>;
export type RangeName = NameOfKind<'range'>;
export type ChoiceName = NameOfKind<'choices'>;
export type ListName = ChoiceName | NameOfKind<'languages'>;
type Item<Name> = Name extends 'constellation' ? string : number;

/** How the user filters the people nearby. Lists and bounds that are undefined don't exclude anybody. */
export type UserFilter = {
  /** Whether the filter is on. */
  isOpen: boolean;
  /** Shows people in one column instead of a grid. This is stored with the filter, but excludes nobody. */
  isList: boolean;
} & { [Name in SwitchName]: boolean } & { [Name in RangeName as `${Name}Min` | `${Name}Max`]?: number } & {
  [Name in ListName]?: Item<Name>[];
};

type Field = keyof UserFilter;
type FieldKind = 'boolean' | 'number' | 'list';

const names = Object.keys(criteria) as CriterionName[];

const fieldsOf = (name: CriterionName): [string, FieldKind][] => {
  const { kind } = criteria[name];
  if (kind === 'range') return [`${name}Min`, `${name}Max`].map((bound) => [bound, 'number']);
  return [[name, kind === 'switch' ? 'boolean' : 'list']];
};

/** The fields of a stored filter, and their types. */
const fields = [['isOpen', 'boolean'], ['isList', 'boolean'], ...names.flatMap(fieldsOf)] as [
  Field,
  FieldKind,
][];

export function makeDefaultFilter(): UserFilter {
  const filter: Record<string, unknown> = {};
  for (const [field, kind] of fields) if (kind === 'boolean') filter[field] = false;
  for (const name of names) {
    const criterion = criteria[name];
    if (criterion.kind === 'range') [filter[`${name}Min`], filter[`${name}Max`]] = criterion.limits;
  }
  return filter as UserFilter;
}

/** Filters are stored in snake case: "lookFor" becomes "look_for". */
const toStoredName = (field: string) => field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

export const filterToJson = (filter: UserFilter): JsonObject =>
  Object.fromEntries(fields.map(([field]) => [toStoredName(field), (filter[field] as JsonValue) ?? null]));

/** Returns undefined if a field has the wrong type. */
export function filterFromJson(json: JsonObject): UserFilter | undefined {
  const filter: Record<string, unknown> = {};
  for (const [field, kind] of fields) {
    const value = json[toStoredName(field)] ?? undefined;
    if (value !== undefined && (Array.isArray(value) ? 'list' : typeof value) !== kind) return undefined;
    filter[field] = value ?? (kind === 'boolean' ? false : undefined);
  }
  return filter as UserFilter;
}

export const isSameFilter = (one: UserFilter, other: UserFilter) =>
  JSON.stringify(filterToJson(one)) === JSON.stringify(filterToJson(other));

/** Whether two filters differ at most in their layout. */
export const findsSamePeople = (one: UserFilter, other: UserFilter) =>
  isSameFilter(one, { ...other, isList: one.isList });

type RequestFieldName = Criteria[SwitchName | ListName]['requestField'] | `${RangeName}${'Min' | 'Max'}`;
type RequestFields = Partial<Pick<QueryNearbyUserReq, RequestFieldName>>;

/** Users with at least this many map pins may find the same people as members. */
const PINS_LIKE_MEMBERSHIP = 5;

/** Whether the user may find people who aren't active now. */
export const mayFindInactivePeople = ({ vipLevel, shadowCount }: GetProfileReply) =>
  vipLevel !== 0 || shadowCount >= PINS_LIKE_MEMBERSHIP;

/** Leaves out the criteria that the user set as a member, if the membership has ended. */
export function toRequestFields(filter: UserFilter, profile: GetProfileReply): RequestFields {
  const fields: Record<string, unknown> = {};
  for (const name of filter.isOpen ? names : []) {
    if (profile.vipLevel !== 0 || !requiresMembership(name))
      Object.assign(fields, criterionFields(filter, name));
  }
  const isActive = filter.isOpen ? filter.isOnline : undefined;
  return { ...fields, isActive: mayFindInactivePeople(profile) ? isActive : true };
}

function criterionFields(filter: UserFilter, name: CriterionName): Record<string, unknown> {
  const criterion = criteria[name];
  if (criterion.kind === 'range') return rangeFields(filter, name as RangeName);
  const value = filter[name as SwitchName | ListName];
  if (criterion.kind !== 'choices') return { [criterion.requestField]: value };
  // The filter may have been stored by another version of the app, with values that this one doesn't know.
  const values: readonly unknown[] = criterion.values;
  return {
    [criterion.requestField]: (value as unknown[] | undefined)?.filter((item) => values.includes(item)),
  };
}

/** Leaves out an unlimited range, which would exclude people without a height or weight in their profile. */
function rangeFields(filter: UserFilter, name: RangeName) {
  const [min, max] = criteria[name].limits;
  const low = filter[`${name}Min`] ?? min;
  const high = filter[`${name}Max`] ?? max;
  return low === min && high === max ? {} : { [`${name}Min`]: low, [`${name}Max`]: high };
}

/**
 * Whether the user may see everybody nearby. Other users
 * see only the first few people, blurred and without names.
 */
export const mayBrowseNearby = ({ isVerified, vipLevel, shadowCount }: GetProfileReply) =>
  isVerified || vipLevel !== 0 || shadowCount >= PINS_LIKE_MEMBERSHIP;
