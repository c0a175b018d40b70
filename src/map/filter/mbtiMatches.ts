import { SearchMbti } from '@/api/schema/gen/search/v1/search_pb';

type MbtiName = keyof typeof SearchMbti;

const matchingTypes: Partial<Record<MbtiName, readonly MbtiName[]>> = {
  ISTJ: ['ISFJ', 'ISTJ', 'ESTJ'],
  ISFJ: ['ESFP', 'ESTP', 'ISTP'],
  INFJ: ['ENTP', 'ENFP', 'INTJ'],
  INTJ: ['INTP', 'ENFP', 'INFP'],
  ISTP: ['ESTJ', 'ESFJ', 'ISFP'],
  ISFP: ['ESFJ', 'ESTJ', 'ISFP'],
  INFP: ['ENFJ', 'INFP', 'ENFP'],
  INTP: ['ENTJ', 'ENFJ', 'INTP'],
  ESTP: ['ISTJ', 'ISFJ', 'ISTP'],
  ESFP: ['ISFJ', 'ESTP', 'ISFP'],
  ENFP: ['ENTP', 'ISFP', 'ESFJ'],
  ENTP: ['INTJ', 'INFJ', 'ENTP'],
  ESTJ: ['ISTJ', 'INTJ', 'ENTJ'],
  ESFJ: ['ISFP', 'ISTP', 'ESTJ'],
  ENFJ: ['ENTJ', 'INTJ', 'ESFJ'],
  ENTJ: ['INTP', 'ENTJ', 'INFJ'],
};

/**
 * Returns the three personality types that are compatible with the user's own type, or none if that type is
 * unknown.
 */
export function mbtiMatches(own: number): SearchMbti[] {
  const ownName = SearchMbti[own] as MbtiName;
  const matchingNames = matchingTypes[ownName] ?? [];
  return matchingNames.map((name) => SearchMbti[name]);
}
