import { expect, it } from 'vitest';
import { Blacklist } from '@/api/schema/gen/sns/v1/sns_pb';
import { peopleOf } from '@/people/People';
import { startTestApp } from '@/start/testApp';
import { Footprints } from './Footprints';

it('know after a new start whom the user blocks', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7 }, '7_history_user': [{ user_id: 3 }, { user_id: 5 }] },
    backEnd: (router) => router.service(Blacklist, { getList: () => ({ list: [{ userId: 3 }] }) }),
  });
  const footprints = new Footprints(services);
  await footprints.ready();
  const people = peopleOf(services);
  const shown = () => footprints.users?.filter(({ user_id }) => !people.isBlocking(user_id));
  await expect.poll(() => shown()?.map(({ user_id }) => user_id)).toEqual([5]);
});
