/*
 * Lists the choices for the filter's criteria as pairs of a value and a label, and finds the MBTI
 * types that match a given one. The helpers `named` and `numbered` keep the order in which the
 * choices are written, so that order is independent of the values.
 */
import type { TextKey } from '@/app/texts/texts';

export interface Option {
  value: number | string;
  /** A text of the app, or one that is the same in all languages. */
  label: TextKey | { text: string };
}

/**
 * The keys of the record become string values.
 */
const named = (labels: Record<string, TextKey>): Option[] =>
  Object.entries(labels).map(([value, label]) => ({ value, label }));
const numbered = (...options: [value: number, label: TextKey][]): Option[] =>
  options.map(([value, label]) => ({ value, label }));

export const roles: Option[] = [
  ...numbered([1, 'roleTop'], [2, 'roleBottom'], [3, 'roleVers'], [4, 'roleVersTop'], [5, 'roleVersBottom']),
  { value: 6, label: { text: 'Side' } },
  ...numbered([7, 'others']),
];

/**
 * The numbers identify the choices and don't sort them: the list starts with 4, followed by 1.
 */
export const relationships = numbered(
  [4, 'relationshipSingle'],
  [1, 'relationshipDating'],
  [2, 'relationshipTaken'],
  [3, 'relationshipOpen'],
);

export const purposes = numbered(
  [3, 'lookingForLover'],
  [5, 'lookingForWorkout'],
  [4, 'lookingForGaming'],
  [1, 'lookingForChat'],
  [2, 'lookingForFriends'],
  [6, 'lookingForDates'],
  [7, 'others'],
);

export const zodiacSigns = named({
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
});

/** In the order of their numbers, from 1. */
const types = 'ISTJ ISFJ INFJ INTJ ISTP ISFP INFP INTP ESTP ESFP ENFP ENTP ESTJ ESFJ ENFJ ENTJ'.split(' ');

/**
 * The index starts at 0 but the numbers at 1, so ISTJ is 1 and ENTJ is 16.
 */
export const mbtiTypes: Option[] = types.map((text, index) => ({ value: index + 1, label: { text } }));

/**
 * The names must be spelled as in `types`, because `mbtiMatches` turns them into numbers by their
 * position there. For type 1, ISTJ, the text "ISFJ ISTJ ESTJ" becomes 2, 1 and 13.
 */
const matches: Record<string, string> = {
  ISTJ: 'ISFJ ISTJ ESTJ',
  ISFJ: 'ESFP ESTP ISTP',
  INFJ: 'ENTP ENFP INTJ',
  INTJ: 'INTP ENFP INFP',
  ISTP: 'ESTJ ESFJ ISFP',
  ISFP: 'ESFJ ESTJ ISFP',
  INFP: 'ENFJ INFP ENFP',
  INTP: 'ENTJ ENFJ INTP',
  ESTP: 'ISTJ ISFJ ISTP',
  ESFP: 'ISFJ ESTP ISFP',
  ENFP: 'ENTP ISFP ESFJ',
  ENTP: 'INTJ INFJ ENTP',
  ESTJ: 'ISTJ INTJ ENTJ',
  ESFJ: 'ISFP ISTP ESTJ',
  ENFJ: 'ENTJ INTJ ESFJ',
  ENTJ: 'INTP ENTJ INFJ',
};

/** The three types that suit a user of this one. */
export const mbtiMatches = (own: number): number[] =>
  (matches[types[own - 1] ?? ''] ?? '').split(' ').map((type) => types.indexOf(type) + 1);
