import { expect, it, onTestFinished } from 'vitest';
import { openController } from '@/app/navigation/testPage';
import { addFootprint } from '@/app/stores/footprints';
import { startTestApp } from '@/start/startTestApp';
import { MeVisitorsController } from './MeVisitorsController';

it('a user whose profile was opened is in the list of viewed profiles when the list is visible again', async () => {
  const { services } = await startTestApp({
    preferences: { token: 'token-7' },
    replies: { profile: { userId: 7, imUid: 'quon-7' } },
  });
  const { controller, cover, uncover, end } = openController(
    (signal) => new MeVisitorsController(services, signal),
  );
  onTestFinished(end);
  await expect.poll(() => controller.history.users).toEqual([]);

  const openedPerson = 5;
  cover();
  await addFootprint(services, 'user', { user_id: openedPerson });
  uncover();
  await expect.poll(() => controller.history.users).toMatchObject([{ user_id: openedPerson }]);
});
