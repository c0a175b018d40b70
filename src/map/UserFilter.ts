import type { JsonObject } from '@bufbuild/protobuf';
import { criteria } from './filter/criteria';

/** The criteria for the people nearby. An undefined list or bound means that there is no restriction. */
export interface UserFilter {
  /** Whether the filter is on. The criteria are kept while the filter is off. */
  isOpen: boolean;
  /** Whether people are shown in one column instead of a grid. The layout is stored with the filter. */
  isList: boolean;
  /** Finds only people whose avatar shows their face. */
  isFace: boolean;
  isOnline: boolean;
  isVerified: boolean;
  isVip: boolean;
  ageMin?: number;
  ageMax?: number;
  heightMin?: number;
  heightMax?: number;
  weightMin?: number;
  weightMax?: number;
  languages?: number[];
  roles?: number[];
  relationship?: number[];
  lookFor?: number[];
  constellation?: string[];
  mbti?: number[];
}

export function makeDefaultFilter(): UserFilter {
  const [ageMin, ageMax] = criteria.age.limits;
  const [heightMin, heightMax] = criteria.height.limits;
  const [weightMin, weightMax] = criteria.weight.limits;
  return {
    isOpen: false,
    isList: false,
    isFace: false,
    isOnline: false,
    isVerified: false,
    isVip: false,
    ageMin,
    ageMax,
    heightMin,
    heightMax,
    weightMin,
    weightMax,
  };
}

type FieldType = 'boolean' | 'number' | 'list';

const fieldTypes: Record<keyof UserFilter, FieldType> = {
  isOpen: 'boolean',
  isList: 'boolean',
  isFace: 'boolean',
  isOnline: 'boolean',
  isVerified: 'boolean',
  isVip: 'boolean',
  ageMin: 'number',
  ageMax: 'number',
  heightMin: 'number',
  heightMax: 'number',
  weightMin: 'number',
  weightMax: 'number',
  languages: 'list',
  roles: 'list',
  relationship: 'list',
  lookFor: 'list',
  constellation: 'list',
  mbti: 'list',
};
const fields = Object.entries(fieldTypes) as [keyof UserFilter, FieldType][];

/**
 * Filters are stored with the names of their fields in snake case, such as "look_for". Renaming a field would
 * lose the values that phones have already stored.
 */
const toStoredName = (field: string) => field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

export const filterToJson = (filter: UserFilter): JsonObject =>
  Object.fromEntries(fields.map(([field]) => [toStoredName(field), filter[field] ?? null]));

/** Returns undefined if a field has the wrong type. A missing field means that there is no restriction. */
export function filterFromJson(json: JsonObject): UserFilter | undefined {
  const filter: Partial<Record<keyof UserFilter, unknown>> = {};
  for (const [field, expectedType] of fields) {
    const value = json[toStoredName(field)] ?? (expectedType === 'boolean' ? false : undefined);
    const type = Array.isArray(value) ? 'list' : typeof value;
    if (value !== undefined && type !== expectedType) return undefined;
    filter[field] = value;
  }
  return filter as UserFilter;
}

export const isSameFilter = (one: UserFilter, other: UserFilter) =>
  JSON.stringify(filterToJson(one)) === JSON.stringify(filterToJson(other));

/** Whether two filters have the same criteria. Their layouts may differ. */
export const findsSamePeople = (one: UserFilter, other: UserFilter) =>
  isSameFilter(one, { ...other, isList: one.isList });
