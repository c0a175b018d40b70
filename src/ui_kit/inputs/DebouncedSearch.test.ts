import { expect, it } from 'vitest';
import { DebouncedSearch } from './DebouncedSearch';

it('a search that throws counts as failed and can be repeated', async () => {
  let isDatabaseOpen = false;
  const search = new DebouncedSearch(async (keyword: string) => {
    if (!isDatabaseOpen) throw new Error('The database is closed');
    return [`${keyword} 1`];
  });
  await expect(search.search('photo')).rejects.toThrow('The database is closed');
  expect(search).toMatchObject({ isSearching: false, hasFailed: true });

  isDatabaseOpen = true;
  await search.search('photo');
  expect(search).toMatchObject({ hasFailed: false, found: { query: 'photo', results: ['photo 1'] } });
});
