/*
 * Checks how `DebouncedSearch` reports a fetch that throws, and how a newer search overtakes one
 * that is still waiting.
 */
import { expect, it, vi } from 'vitest';
import { DebouncedSearch } from './DebouncedSearch';

it('a search that throws counts as failed and can be repeated', async () => {
  let isDatabaseOpen = false;
  const search = new DebouncedSearch(async (keyword: string) => {
    if (!isDatabaseOpen) throw new Error('The database is closed');
    return [`${keyword} 1`];
  });
  // The error reaches the caller because `search` has a `finally` but no `catch`. That `finally`
  // still ends the search without results, which sets `hasFailed`.
  await expect(search.searchNow('photo')).rejects.toThrow('The database is closed');
  expect(search).toMatchObject({ isSearching: false, hasFailed: true });

  isDatabaseOpen = true;
  await search.searchNow('photo');
  expect(search).toMatchObject({ hasFailed: false, found: { query: 'photo', results: ['photo 1'] } });
});

it('a debounced search resolves to false and sends no request if the user keeps typing', async () => {
  const find = vi.fn(async (keyword: string) => [`${keyword} 1`]);
  const search = new DebouncedSearch(find, 10);
  // The second call raises the search id during the first one's 10 ms wait, so the first returns
  // before it fetches.
  const [first, second] = [search.searchDebounced('ph'), search.searchDebounced('photo')];
  expect(await Promise.all([first, second])).toEqual([false, true]);
  expect(find.mock.calls.map(([keyword]) => keyword)).toEqual(['photo']);
});
