import { SearchMbti } from '@/api/schema/gen/search/v1/search_pb';

const matchingTypes: Record<string, string> = {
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

/** Returns the three personality types that suit the user's own type. */
export const mbtiMatches = (own: number): number[] =>
  (matchingTypes[SearchMbti[own] ?? ''] ?? '')
    .split(' ')
    .map((type) => SearchMbti[type as keyof typeof SearchMbti]);
