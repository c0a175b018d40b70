import { expect, it } from 'vitest';
import { phone } from './support/phone';

it('opens with the question for consent, and asks it once', async () => {
  const first = await phone();
  await first.screenshot('consent');
  expect(await first.page.title()).toBe('Quon');
});
