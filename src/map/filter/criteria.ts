import {
  FriendshipPurpose,
  SearchMbti,
  SearchRelationship,
  UserRole,
} from '@/api/schema/gen/search/v1/search_pb';
import { Relationship } from '@/api/schema/gen/user/v1/user_pb';
import { type TextKey, t } from '@/app/texts/texts';
import { friendshipPurposeLabel, mbtiLabel, relationshipLabel } from '@/ui_kit/users/profileLabels';
import { userRoleLabel } from '@/ui_kit/users/userRoleLabel';

export type Limits = readonly [min: number, max: number];

const onOff = (title: TextKey, hint?: TextKey) => ({ kind: 'switch', title, hint }) as const;

interface Option {
  value: number | string;
  label: string;
}

const choices = <Value extends number | string>(
  title: TextKey | 'MBTI',
  values: readonly Value[],
  labelOf: (value: Value) => string,
) => {
  /** The options are created on demand, because their labels depend on the language of the app. */
  const getOptions = (): Option[] => values.map((value) => ({ value, label: labelOf(value) }));
  return { kind: 'choices', title, values, getOptions } as const;
};

/**
 * The filter page shows the unit beside the title. A short unit such as "cm" also appears on the slider's
 * handles.
 */
const range = (title: TextKey, limits: Limits, unit: 'cm' | 'kg' | { word: TextKey }) =>
  ({ kind: 'range', title, limits, unit }) as const;

/** The search has its own numbers for the relationships in a profile. */
const relationships = {
  [SearchRelationship.Single]: Relationship.SINGLE,
  [SearchRelationship.InDating]: Relationship.IN_DATING,
  [SearchRelationship.InLove]: Relationship.IN_LOVE,
  [SearchRelationship.Open]: Relationship.OPEN,
} as const;

const zodiacSigns = {
  capricorn: 'zodiacCapricorn',
  aquarius: 'zodiacAquarius',
  pisces: 'zodiacPisces',
  aries: 'zodiacAries',
  taurus: 'zodiacTaurus',
  gemini: 'zodiacGemini',
  cancer: 'zodiacCancer',
  leo: 'zodiacLeo',
  virgo: 'zodiacVirgo',
  libra: 'zodiacLibra',
  scorpio: 'zodiacScorpio',
  sagittarius: 'zodiacSagittarius',
} as const satisfies Record<string, TextKey>;

const { Tp, Btm, Vers, VersTp, VersBtm, Side, OthersRole } = UserRole;
const { Lover, WorkoutBuddy, GameMate, ChatPartner, Friends, Dating, Others } = FriendshipPurpose;
const { Single, InDating, InLove, Open } = SearchRelationship;

const mbtiTypes = Object.values(SearchMbti).filter(
  (type): type is SearchMbti => typeof type === 'number' && type > 0,
);

/** The criteria that all users can use, in the order in which the filter page shows them. */
export const generalCriteria = {
  isFace: onOff('filterFaceShown'),
  languages: { kind: 'languages', title: 'filterLanguage' },
  roles: choices('roleFilter', [Tp, Btm, Vers, VersTp, VersBtm, Side, OthersRole], (role: number) =>
    userRoleLabel(role),
  ),
  height: range('height', [120, 240], 'cm'),
  weight: range('weight', [40, 200], 'kg'),
} as const;

/** The members' section of the filter page. Other users can only use the criteria with `isFree`. */
export const memberCriteria = {
  isOnline: onOff('filterActiveUsers', 'filterActiveUsersHint'),
  isVerified: onOff('filterVerifiedUsers'),
  isVip: onOff('filterVipUsers'),
  age: { ...range('filterAge', [18, 99], { word: 'filterAgeUnit' }), isFree: true },
  relationship: choices('relationshipStatus', [Single, InDating, InLove, Open], (value) =>
    relationshipLabel(relationships[value]),
  ),
  lookFor: choices(
    'lookingFor',
    [Lover, WorkoutBuddy, GameMate, ChatPartner, Friends, Dating, Others],
    (purpose: number) => friendshipPurposeLabel(purpose),
  ),
  constellation: choices('zodiac', Object.keys(zodiacSigns) as (keyof typeof zodiacSigns)[], (sign) =>
    t(zodiacSigns[sign]),
  ),
  mbti: choices('MBTI', mbtiTypes, (type: number) => mbtiLabel(type)),
} as const;

/** All criteria of the filter for people nearby. The filter page is generated from this table. */
export const criteria = { ...generalCriteria, ...memberCriteria };

export type CriterionName = keyof typeof criteria;

type NameOfKind<Kind> = {
  [Name in CriterionName]: (typeof criteria)[Name]['kind'] extends Kind ? Name : never;
}[CriterionName];

export type SwitchName = NameOfKind<'switch'>;
export type RangeName = NameOfKind<'range'>;
export type ChoiceName = NameOfKind<'choices'>;
export type ListName = ChoiceName | NameOfKind<'languages'>;

export const requiresMembership = (name: CriterionName) =>
  name in memberCriteria && !('isFree' in criteria[name]);
