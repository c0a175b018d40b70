import type { JsonObject, JsonValue } from '@bufbuild/protobuf';
import type { QueryNearbyUserReq } from '@/api/schema/gen/search/v1/search_pb';
import type { GetProfileReply } from '@/api/schema/gen/user/v1/user_pb';
import { type CriterionName, criteria, isForMembers } from './filter/criteria';

type Criteria = typeof criteria;
type Kind<Name extends CriterionName> = Criteria[Name]['kind'];
type OfKind<Wanted> = { [Name in CriterionName]: Kind<Name> extends Wanted ? Name : never }[CriterionName];

export type SwitchName = OfKind<'switch'>;
export type RangeName = OfKind<'range'>;
export type ChoiceName = OfKind<'choices'>;
export type ListName = ChoiceName | OfKind<'languages'>;
type Item<Name> = Name extends 'constellation' ? string : number;

/** By which a user narrows the people shown nearby. Absent lists and bounds ask for nothing. */
export type UserFilter = {
  /** While it is off, no criterion applies. */
  isOpen: boolean;
  /** One column instead of a grid; no criterion. */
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

/** What may stand in a kept filter. */
const fields = [['isOpen', 'boolean'], ['isList', 'boolean'], ...names.flatMap(fieldsOf)] as [
  Field,
  FieldKind,
][];

export function makeFilter(): UserFilter {
  const filter: Record<string, unknown> = {};
  for (const [field, kind] of fields) if (kind === 'boolean') filter[field] = false;
  for (const name of names) {
    const criterion = criteria[name];
    if (criterion.kind === 'range') [filter[`${name}Min`], filter[`${name}Max`]] = criterion.limits;
  }
  return filter as UserFilter;
}

/** Kept filters write "lookFor" as "look_for". */
const keptName = (field: string) => field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

export const filterToJson = (filter: UserFilter): JsonObject =>
  Object.fromEntries(fields.map(([field]) => [keptName(field), (filter[field] as JsonValue) ?? null]));

/** Nothing when somebody else has written there. */
export function filterFromJson(json: JsonObject): UserFilter | undefined {
  const filter: Record<string, unknown> = {};
  for (const [field, kind] of fields) {
    const value = json[keptName(field)] ?? undefined;
    if (value !== undefined && (Array.isArray(value) ? 'list' : typeof value) !== kind) return undefined;
    filter[field] = value ?? (kind === 'boolean' ? false : undefined);
  }
  return filter as UserFilter;
}

export const isSameFilter = (one: UserFilter, other: UserFilter) =>
  JSON.stringify(filterToJson(one)) === JSON.stringify(filterToJson(other));

/** Whether both find the same people, in whatever layout. */
export const findsSamePeople = (one: UserFilter, other: UserFilter) =>
  isSameFilter(one, { ...other, isList: one.isList });

type Asked = Criteria[SwitchName | ListName]['asks'] | `${RangeName}${'Min' | 'Max'}`;
type Search = Partial<Pick<QueryNearbyUserReq, Asked>>;

/** Who finds people nearby also when they aren't here now. */
export const mayFindInactivePeople = ({ vipLevel, shadowCount }: GetProfileReply) =>
  vipLevel !== 0 || shadowCount >= 5;

/**
 * What a search for people is asked for. Only members choose whether they also see those who aren't here now; what
 * they alone may ask for ends with the membership.
 */
export function toRequestFields(filter: UserFilter, profile: GetProfileReply): Search {
  const search: Record<string, unknown> = {};
  for (const name of filter.isOpen ? names : []) {
    if (profile.vipLevel !== 0 || !isForMembers(name)) Object.assign(search, asked(filter, name));
  }
  return {
    ...search,
    isActive: mayFindInactivePeople(profile) ? (filter.isOpen ? filter.isOnline : undefined) : true,
  };
}

function asked(filter: UserFilter, name: CriterionName): Record<string, unknown> {
  const criterion = criteria[name];
  if (criterion.kind === 'range') return boundsOf(filter, name as RangeName);
  const value = filter[name as SwitchName | ListName];
  if (criterion.kind !== 'choices') return { [criterion.asks]: value };
  // An older or newer app may have kept some that this one doesn't know.
  const values: readonly unknown[] = criterion.values;
  return { [criterion.asks]: (value as unknown[] | undefined)?.filter((item) => values.includes(item)) };
}

/** A range without limit also finds those who haven't said how tall they are. */
function boundsOf(filter: UserFilter, name: RangeName) {
  const [least, most] = criteria[name].limits;
  const low = filter[`${name}Min`] ?? least;
  const high = filter[`${name}Max`] ?? most;
  return low === least && high === most ? {} : { [`${name}Min`]: low, [`${name}Max`]: high };
}

/** Who sees people nearby with their names and pictures, also far away and in any number. */
export const mayBrowseNearby = ({ isVerified, vipLevel, shadowCount }: GetProfileReply) =>
  isVerified || vipLevel !== 0 || shadowCount >= 5;
