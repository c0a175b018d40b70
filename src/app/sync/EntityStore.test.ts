/*
 * Checks by logical times whether a local change or a server reply decides a field of a record.
 */
import { expect, it } from 'vitest';
import { EntityStore } from './EntityStore';
import { nextTimestamp } from './logicalClock';
import { MutationQueue } from './MutationQueue';

it('EntityStore.merge doesn’t undo a change that was made after the request was sent', () => {
  const users = new EntityStore<number, { intro: string; age: number }>(new MutationQueue());
  const requestedAt = nextTimestamp();
  users.patch(1, { intro: 'new' });
  users.merge(1, { intro: 'old', age: 27 }, requestedAt);
  expect(users.get(1)).toEqual({ intro: 'new', age: 27 });

  // The patch isn't later than this timestamp, so the reply may replace the intro.
  users.merge(1, { intro: 'newer' }, nextTimestamp());
  expect(users.get(1)?.intro).toBe('newer');
});
