import {
  appendFileSync,
  closeSync,
  mkdtempSync,
  openSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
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
let journal: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quon-store-'));
  journal = join(folder, 'journal.jsonl');
});
afterEach(() => rmSync(folder, { recursive: true }));

const openPosts = () => new Store(folder).collection<Post>('posts');

describe('Store', () => {
  test('restores all changes from its journal after a crash', () => {
    const posts = openPosts();
    posts.put(1, { author: 1, text: 'first' });
    posts.put(2, { author: 2, text: 'second' });
    posts.patch(1, { text: 'first, edited' });
    posts.delete(2);
    // The process is killed here, without closing the store.
    expect([...openPosts().entries()]).toEqual([['1', { author: 1, text: 'first, edited' }]]);
  });

  test('still loads its journal if a crash has left an incomplete last line', () => {
    openPosts().put(1, { author: 1, text: 'before' });
    appendFileSync(journal, '{"in":"posts","key":"2","val');
    openPosts().put(3, { author: 1, text: 'after' });
    expect([...openPosts().entries()].map(([key]) => key)).toEqual(['1', '3']);
  });

  test('still loads its journal if a full disk has left an incomplete line', () => {
    const posts = openPosts();
    posts.put(1, { author: 1, text: 'before' });
    vi.mocked(writeFileSync).mockImplementationOnce((file, text) => {
      appendFileSync(file as number, String(text).slice(0, 20));
      throw new Error('no space left on device');
    });
    expect(() => posts.put(2, { author: 1, text: 'too much' })).toThrow('no space');
    posts.put(3, { author: 1, text: 'after' });
    expect([...openPosts().entries()].map(([key]) => key)).toEqual(['1', '3']);
  });

  test.each([
    ['its work fails', new Error('not enough money')],
    ['the disk is full', undefined],
  ])('keeps none of a transaction’s changes if %s', (_, error) => {
    const store = new Store(folder);
    const posts = store.collection<Post>('posts');
    const textsOf = (author: number) => byAuthor.of(author).map(({ text }) => text);
    const byAuthor = posts.indexBy((post) => post.author);
    posts.put(1, { author: 1, text: 'before' });
    posts.put(2, { author: 1, text: 'before' });
    const transaction = () =>
      store.transaction(() => {
        posts.patch(1, { author: 2, text: 'changed' });
        posts.patch(1, { text: 'changed again' });
        posts.delete(2);
        posts.put(3, { author: 2, text: 'new' });
        if (error) throw error;
        vi.mocked(writeFileSync).mockImplementationOnce(() => {
          throw new Error('no space left on device');
        });
      });
    expect(transaction).toThrow(error?.message ?? 'no space');

    const unchanged = [
      ['1', { author: 1, text: 'before' }],
      ['2', { author: 1, text: 'before' }],
    ];
    expect([...posts.entries()]).toEqual(unchanged);
    expect([textsOf(1), textsOf(2)]).toEqual([['before', 'before'], []]);
    expect([...openPosts().entries()]).toEqual(unchanged);
  });

  test('rejects changes after being closed', () => {
    const store = new Store(folder);
    const posts = store.collection<Post>('posts');
    store.close();
    // The next file that is opened gets the journal's old file descriptor. The store must not write to it.
    const otherFile = join(folder, 'other.txt');
    const descriptor = openSync(otherFile, 'w');
    expect(() => posts.put(1, { author: 1, text: 'late' })).toThrow('The store is closed');
    closeSync(descriptor);
    expect(readFileSync(otherFile, 'utf8')).toBe('');
  });

  test('never assigns the same id twice, even after deletions and restarts', () => {
    const store = new Store(folder);
    const posts = store.collection<Post>('posts');
    const first = store.nextNumber('post', 100);
    const second = store.nextNumber('post', 100);
    posts.put(second, { author: 1, text: 'deleted' });
    posts.delete(second);
    expect([first, second, new Store(folder).nextNumber('post', 100)]).toEqual([100, 101, 102]);
  });

  test('keeps only the latest version of each record in the journal after a restart', () => {
    const posts = openPosts();
    for (let n = 0; n < 50; n++) posts.put('a', { author: 1, text: `edit ${n}` });
    new Store(folder).close();
    expect(readFileSync(journal, 'utf8').trim().split('\n')).toHaveLength(1);
  });
});

describe('an index of a collection', () => {
  const textsBy = (posts: ReturnType<typeof openPosts>) => {
    const byAuthor = posts.indexBy((post) => post.author);
    return (author: number) => byAuthor.of(author).map(({ text }) => text);
  };

  test('contains records from before and after the index was created', () => {
    const posts = openPosts();
    posts.put('a', { author: 1, text: 'old' });
    const textsOf = textsBy(posts);
    posts.put('b', { author: 1, text: 'new' });
    expect(textsOf(1)).toEqual(['old', 'new']);
  });

  test('is updated when a record is changed, moved to another group or deleted', () => {
    const posts = openPosts();
    const textsOf = textsBy(posts);
    posts.put('a', { author: 1, text: 'a' });
    posts.put('b', { author: 1, text: 'b' });
    posts.put('c', { author: 2, text: 'c' });
    posts.patch('a', { text: 'a, edited' });
    posts.patch('b', { author: 2 });
    posts.delete('c');
    expect(textsOf(1)).toEqual(['a, edited']);
    expect(textsOf(2)).toEqual(['b']);
  });
});

describe('the lock of the data folder', () => {
  test('prevents a second back end from using the same data', async () => {
    await lockFolder(folder);
    await expect(lockFolder(folder)).rejects.toThrow('another back end');
  });

  test('doesn’t block a new back end after the previous back end was killed', async () => {
    writeFileSync(lockPath(folder), '');
    await expect(lockFolder(folder)).resolves.toBeUndefined();
  });
});
