/*
 * Checks `restorePageState` against a plain object whose nickname counts as unset while it is
 * undefined. A key without a reply and a damaged reply fill nothing, a readable reply fills the
 * page, and a value that arrives during the cache read wins.
 */
import { expect, it } from 'vitest';
import { GetHomepageReplySchema } from '@/api/schema/gen/user/v1/user_pb';
import { startTestApp } from '@/start/testApp';
import { cachedPart, restorePageState } from './restore';

it('fills what the server has not answered yet, and nothing else', async () => {
  const { cache } = (
    await startTestApp({
      replies: { userhome_5: { nickname: '昨天', unknownToday: 1 }, userhome_6: 'damaged' },
    })
  ).services;
  const page: { nickname?: string } = {};
  const part = (key: string) =>
    cachedPart({
      key,
      schema: GetHomepageReplySchema,
      isUnset: () => page.nickname === undefined,
      fill: ({ nickname }) => {
        page.nickname = nickname;
      },
    });
  await restorePageState(cache, [part('userhome_7'), part('userhome_6')]);
  expect(page.nickname).toBeUndefined();
  await restorePageState(cache, [part('userhome_5')]);
  expect(page.nickname).toBe('昨天');

  page.nickname = undefined;
  // Not awaited yet: the first `isUnset` check has passed and the read is pending when the next
  // line sets the nickname, so the second check skips the fill.
  const restored = restorePageState(cache, [part('userhome_5')]);
  page.nickname = '今天';
  await restored;
  expect(page.nickname).toBe('今天');
});
