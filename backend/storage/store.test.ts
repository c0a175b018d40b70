import { appendFileSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { lockFolder, lockPath } from './lockFolder';
import { Store } from './store';

vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>();
  return { ...fs, writeFileSync: vi.fn(fs.writeFileSync) };
});

interface Post {
  author: number;
  text: string;
}

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quon-store-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

test('Store restores all changes after a crash, and ignores a half-written last line', () => {
  const store = new Store(folder);
  const posts = store.collection<Post>('posts');
  posts.put(store.nextNumber('post', 100), { author: 1, text: 'first' });
  posts.put(store.nextNumber('post', 100), { author: 2, text: 'second' });
  posts.patch(100, { text: 'first, edited' });
  posts.delete(101);
  // The process is killed here: the store isn't closed, and the last line stays incomplete.
  appendFileSync(join(folder, 'journal.jsonl'), '{"in":"posts","key":"102","val');

  const again = new Store(folder);
  expect([...again.collection<Post>('posts').entries()]).toEqual([
    ['100', { author: 1, text: 'first, edited' }],
  ]);
  expect(again.nextNumber('post', 100)).toBe(102);

  again.collection<Post>('posts').put(102, { author: 3, text: 'written after the cut' });
  expect(new Store(folder).collection<Post>('posts').get(102)?.author).toBe(3);
});

test('Store drops a change that a full disk cut off, and can still be read afterwards', () => {
  const posts = new Store(folder).collection<Post>('posts');
  posts.put(1, { author: 1, text: 'before' });
  vi.mocked(writeFileSync).mockImplementationOnce((file, text) => {
    appendFileSync(file as number, String(text).slice(0, 20));
    throw new Error('no space left on device');
  });
  expect(() => posts.put(2, { author: 1, text: 'too much' })).toThrow('no space');
  posts.put(3, { author: 1, text: 'after' });
  const restored = new Store(folder).collection<Post>('posts');
  expect([...restored.entries()].map(([key]) => key)).toEqual(['1', '3']);
});

test('Store keeps only the latest version of each record in the journal after a restart', () => {
  const posts = new Store(folder).collection<Post>('posts');
  for (let n = 0; n < 50; n++) posts.put('a', { author: 1, text: `edit ${n}` });
  new Store(folder).close();
  expect(readFileSync(join(folder, 'journal.jsonl'), 'utf8').trim().split('\n')).toHaveLength(1);
});

test('an index follows records that are changed, moved to another key or deleted', () => {
  const posts = new Store(folder).collection<Post>('posts');
  posts.put('a', { author: 1, text: 'a' });
  const byAuthor = posts.indexBy((post) => post.author);
  posts.put('b', { author: 1, text: 'b' });
  posts.put('c', { author: 2, text: 'c' });
  posts.patch('a', { text: 'a, edited' });
  posts.patch('b', { author: 2 });
  posts.delete('c');
  expect(byAuthor.of(1)).toEqual([{ author: 1, text: 'a, edited' }]);
  expect(byAuthor.of(2)).toEqual([{ author: 2, text: 'b' }]);
  expect(byAuthor.count(3)).toBe(0);
});

test('lockFolder rejects a second back end, but takes over the lock that a killed one left behind', async () => {
  writeFileSync(lockPath(folder), 'left behind');
  await lockFolder(folder);
  await expect(lockFolder(folder)).rejects.toThrow('another back end');
});
