import { afterEach, beforeEach, expect, it } from 'vitest';
import { choicesOf } from '@/app/choices/Choices';
import { AppWorld, eventually } from '@/im/service/testWorld';
import { runStartTasks } from './startTasks';

let world: AppWorld;
beforeEach(async () => {
  world = await AppWorld.start();
});
afterEach(() => world.end());

it('a name that the server refuses after its page has closed doesn’t stay on the phone', async () => {
  const ann = world.person('安');
  const { services } = await world.startApp(ann);
  const { currentUser } = services;
  await runStartTasks(services);
  currentUser.profile.nickname = '官方客服';
  await choicesOf(services).choose('profile', ann.id, { nickname: '官方客服' }, { nickname: '安' });
  await eventually(() => expect(currentUser.profile.nickname).toBe('安'));
});
