/*
 * Checks, with stored footprints and a started app, that `select` picks up a profile viewed after
 * the first read.
 */
import { expect, it, onTestFinished } from 'vitest';
import { openController } from '@/app/navigation/testPage';
import { addFootprint } from '@/app/stores/footprints';
import { startTestApp } from '@/test/startTestApp';
import { HISTORY_TAB, MeVisitorsController } from './MeVisitorsController';

it('the list of viewed profiles is reloaded when the user opens its tab', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
  });
  const { controller, end } = openController((signal) => new MeVisitorsController(services, signal));
  onTestFinished(end);
  // Wait until the first read has found nothing. Otherwise that read could still pick up the
  // footprint added below, and the test would pass without a reload.
  await expect.poll(() => controller.history.users).toEqual([]);

  const openedPerson = 5;
  await addFootprint(services, 'user', { user_id: openedPerson });
  controller.select(HISTORY_TAB);
  await expect.poll(() => controller.history.users).toMatchObject([{ user_id: openedPerson }]);
});
