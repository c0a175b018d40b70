import { create } from '@bufbuild/protobuf';
import { expect, it } from 'vitest';
import { GetInfoReplySchema, Mbti } from '@/api/schema/gen/user/v1/user_pb';
import { profileCompletion } from './profileCompletion';

it.each([
  [{}, 0, 5],
  [{ intro: '你好' }, 0, 15],
  [{ height: 180, language: [1], mbti: Mbti.INTJ }, 7, 40],
])('counts a profile with %o and %i photos as %i percent complete', (fields, photos, percent) => {
  expect(profileCompletion(create(GetInfoReplySchema, fields), photos)).toBe(percent);
});
