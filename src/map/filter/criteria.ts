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

/** `requestField` is the name of the criterion in a search request. */
const toggle = <Field extends string>(title: TextKey, requestField: Field, hint?: TextKey) =>
  ({ kind: 'switch', title, requestField, hint }) as const;

const choices = <Field extends string, Value extends number | string>(
  title: TextKey | 'MBTI',
  requestField: Field,
  values: readonly Value[],
  labelOf: (value: Value) => string,
) => ({ kind: 'choices', title, requestField, values, labelOf }) as const;

/** The slider's handles show the unit, unless it is a word. Words are shown only beside the title. */
const range = (title: TextKey, limits: Limits, unit: 'cm' | 'kg' | { word: TextKey }) =>
  ({ kind: 'range', title, limits, unit }) as const;

const relationships: Partial<Record<SearchRelationship, Relationship>> = {
  [SearchRelationship.Single]: Relationship.SINGLE,
  [SearchRelationship.InDating]: Relationship.IN_DATING,
  [SearchRelationship.InLove]: Relationship.IN_LOVE,
  [SearchRelationship.Open]: Relationship.OPEN,
};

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

/** Criteria for all users, in the order of the filter page. */
export const generalCriteria = {
  isFace: toggle('filterFaceShown', 'isFace'),
  languages: { kind: 'languages', title: 'filterLanguage', requestField: 'language' },
  roles: choices('roleFilter', 'role', [Tp, Btm, Vers, VersTp, VersBtm, Side, OthersRole], (role: number) =>
    userRoleLabel(role),
  ),
  height: range('height', [120, 240], 'cm'),
  weight: range('weight', [40, 200], 'kg'),
} as const;

/** The members' section of the filter page. Other users can only use the criteria with `isFree`. */
export const memberCriteria = {
  isOnline: toggle('filterActiveUsers', 'isActive', 'filterActiveUsersHint'),
  isVerified: toggle('filterVerifiedUsers', 'isVerified'),
  isVip: toggle('filterVipUsers', 'isVip'),
  age: { ...range('filterAge', [18, 99], { word: 'filterAgeUnit' }), isFree: true },
  relationship: choices('relationshipStatus', 'relationship', [Single, InDating, InLove, Open], (value) =>
    relationshipLabel(relationships[value]!),
  ),
  lookFor: choices(
    'lookingFor',
    'friendshipPurpose',
    [Lover, WorkoutBuddy, GameMate, ChatPartner, Friends, Dating, Others],
    (purpose: number) => friendshipPurposeLabel(purpose),
  ),
  constellation: choices(
    'zodiac',
    'zodiac',
    Object.keys(zodiacSigns) as (keyof typeof zodiacSigns)[],
    (sign) => t(zodiacSigns[sign]),
  ),
  mbti: choices('MBTI', 'mbti', mbtiTypes, (type: number) => mbtiLabel(type)),
} as const;

/**
 * All criteria of the filter for people nearby. The filter's type, the stored filter, the search request and
 * the filter page are derived from this table.
 */
export const criteria = { ...generalCriteria, ...memberCriteria };

export type CriterionName = keyof typeof criteria;

export const requiresMembership = (name: CriterionName) =>
  name in memberCriteria && !('isFree' in criteria[name]);
