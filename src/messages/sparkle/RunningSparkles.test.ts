/*
 * Checks that blocking a person lowers the number of running Sparkles.
 */
import { expect, it } from 'vitest';
import { peopleOf } from '@/people/People';
import { ann, eventually, startWorldForEachTest, world } from '@/test/testWorld';
import { runningSparklesOf } from './RunningSparkles';

startWorldForEachTest();

it('the number of running Sparkles drops when the user blocks one of the people', async () => {
  const [ben, cem] = [world.person('本'), world.person('杰')];
  // Both Sparkles start before the app does, so the single `load` below counts two.
  for (const { id } of [ben, cem]) world.backend.sparkles.start(id, '', 60_000);
  const { services } = await world.startApp(ann);
  const sparkles = runningSparklesOf(services);
  await sparkles.load();
  expect(sparkles.count).toBe(2);
  await peopleOf(services).block(ben.id);
  // The count must drop without another `load`, and may do so after `block` has resolved.
  await eventually(() => expect(sparkles.count).toBe(1));
});
