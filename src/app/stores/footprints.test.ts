/*
 * Exercises `addFootprint` and `readFootprints` through a test app whose stored history starts
 * with one damaged record.
 */
import { expect, it } from 'vitest';
import { startTestApp } from '@/test/startTestApp';
import { addFootprint, readFootprints } from './footprints';

it('the browsing history keeps the latest 100 entries, without duplicates', async () => {
  const { services } = await startTestApp({
    replies: { profile: { userId: 7 }, '7_history_user': ['damaged'] },
  });
  const visit = (user_id: number, timestamp = 0) => addFootprint(services, 'user', { user_id, timestamp });
  // The calls start together but are queued, so ids 0 to 100 are stored in order and the 101st
  // record pushes out id 0.
  await Promise.all(Array.from({ length: 101 }, (_, id) => visit(id)));
  await visit(50, 9);
  const stored = await readFootprints(services, 'user');
  expect(stored).toHaveLength(100);
  expect(stored[0]).toMatchObject({ user_id: 50, timestamp: 9, nickname: '' });
  expect(stored.slice(1, 3).map(({ user_id }) => user_id)).toEqual([100, 99]);
  expect(stored.filter(({ user_id }) => user_id === 50)).toHaveLength(1);
});
