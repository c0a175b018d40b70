/*
 * Checks the percentage for some profiles and photo counts. Three fields give 5 + 5 × 3 = 20, and
 * seven photos give no more than four: 5 + 5 × 4 = 25.
 */
import { create } from '@bufbuild/protobuf';
import { expect, it } from 'vitest';
import { GetInfoReplySchema, Mbti } from '@/api/schema/gen/user/v1/user_pb';
import { profileCompletion } from './profileCompletion';

it.each([
  ['a new profile', 5, {}, 0],
  ['a profile with a bio', 15, { intro: '你好' }, 0],
  ['a profile with three fields', 20, { height: 180, language: [1], mbti: Mbti.INTJ }, 0],
  ['a profile with four photos', 25, {}, 4],
  ['a profile with more than four photos', 25, {}, 7],
])('%s is %i percent complete', (_, percentage, fields, photoCount) => {
  expect(profileCompletion(create(GetInfoReplySchema, fields), photoCount)).toBe(percentage);
});
