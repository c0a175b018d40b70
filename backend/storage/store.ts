import {
  closeSync,
  fstatSync,
  ftruncateSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';

export type Key = string | number;

/** A line of the journal. If `value` is missing, the record was deleted. */
interface Change {
  in: string;
  key: string;
  value?: unknown;
}

/** A change that is already in memory, but not in the journal yet. */
interface PendingChange {
  line: string;
  undo: () => void;
}

/**
 * Persistent collections of plain JSON records. All records are in memory, and each change is appended to one
 * journal file before the call returns. So a killed process loses nothing, and changes keep their order
 * across collections.
 */
export class Store {
  private readonly collections = new Map<string, Collection<object>>();
  /** The descriptor of the open journal. */
  private readonly file: number;
  private size: number;
  private isClosed = false;
  /** Changes that wait for the end of the current transaction or batch, which writes them to the journal. */
  private pending: PendingChange[] | undefined;

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true });
    const path = join(folder, 'journal.jsonl');
    for (const change of readJournal(path)) this.collection(change.in).apply(change.key, change.value);
    this.compact(path);
    this.file = openSync(path, 'a');
    this.size = fstatSync(this.file).size;
  }

  /**
   * Returns the collection with this name. Records are stored as JSON, so they can't contain a bigint or
   * bytes.
   */
  collection<T extends object>(name: string): Collection<T> {
    let found = this.collections.get(name);
    if (!found) {
      found = new Collection((key, value) => this.append({ in: name, key, value }));
      this.collections.set(name, found);
    }
    return found as unknown as Collection<T>;
  }

  /** The next number of a series, such as the ids of posts. Even after deletions, no number is reused. */
  nextNumber(series: string, first = 1): number {
    const counters = this.collection<{ last: number }>('counters');
    const last = (counters.get(series)?.last ?? first - 1) + 1;
    counters.put(series, { last });
    return last;
  }

  /**
   * Makes all changes of `work`, or none of them if it fails. This applies only to collections: `work` must not
   * change any other state.
   */
  transaction(work: () => void): void {
    const changes: PendingChange[] = [];
    this.pending = changes;
    try {
      work();
      this.write(linesOf(changes));
    } catch (error) {
      for (const { undo } of changes.reverse()) undo();
      throw error;
    } finally {
      this.pending = undefined;
    }
  }

  /**
   * Collects all changes that `work` makes, and writes them to the journal together at the end. This is much
   * faster for thousands of records. If `work` fails, the changes stay in memory, but none are written.
   */
  async batch(work: () => Promise<void>): Promise<void> {
    const changes: PendingChange[] = [];
    this.pending = changes;
    try {
      await work();
    } finally {
      this.pending = undefined;
    }
    this.write(linesOf(changes));
  }

  close(): void {
    this.isClosed = true;
    closeSync(this.file);
  }

  private append(change: Change): void {
    const line = `${JSON.stringify(change)}\n`;
    if (!this.pending) {
      this.write(line);
      return;
    }
    const collection = this.collection(change.in);
    const before = collection.get(change.key);
    this.pending.push({ line, undo: () => collection.apply(change.key, before) });
  }

  private write(lines: string): void {
    // The system may have reused the closed file's descriptor for another file.
    if (this.isClosed) throw new Error('The store is closed');
    try {
      writeFileSync(this.file, lines);
      this.size += Buffer.byteLength(lines);
    } catch (error) {
      // If the disk is full, the system may have written only the beginning of the text. It must be removed:
      // the next line would be appended to an incomplete one, and a transaction would be stored in part.
      ftruncateSync(this.file, this.size);
      throw error;
    }
  }

  /** Reduces the journal to the current records. A crash leaves either the old file or the new one intact. */
  private compact(path: string): void {
    const lines: string[] = [];
    for (const [name, collection] of this.collections) {
      for (const [key, value] of collection.entries()) {
        lines.push(`${JSON.stringify({ in: name, key, value } satisfies Change)}\n`);
      }
    }
    writeFileSync(`${path}.new`, lines.join(''));
    renameSync(`${path}.new`, path);
  }
}

const linesOf = (changes: PendingChange[]): string => changes.map(({ line }) => line).join('');

/** Records by key, in the order of their creation. A change replaces the record and never modifies it. */
export class Collection<T extends object> {
  private readonly records = new Map<string, Readonly<T>>();
  private readonly indexes: Index<T>[] = [];

  constructor(private readonly save: (key: string, value: T | undefined) => void) {}

  get size(): number {
    return this.records.size;
  }

  get(key: Key): Readonly<T> | undefined {
    return this.records.get(String(key));
  }

  /** Like `get`, but throws an error if there is no such record. */
  getExisting(key: Key): Readonly<T> {
    const record = this.get(key);
    if (!record) throw new Error(`There is no record "${key}"`);
    return record;
  }

  has(key: Key): boolean {
    return this.records.has(String(key));
  }

  values(): IterableIterator<Readonly<T>> {
    return this.records.values();
  }

  entries(): IterableIterator<[string, Readonly<T>]> {
    return this.records.entries();
  }

  put(key: Key, record: T): Readonly<T> {
    this.save(String(key), record);
    this.apply(String(key), record);
    return record;
  }

  /** Replaces the given fields of an existing record. */
  patch(key: Key, changes: Partial<T>): Readonly<T> {
    return this.put(key, { ...this.getExisting(key), ...changes });
  }

  delete(key: Key): boolean {
    if (!this.has(key)) return false;
    this.save(String(key), undefined);
    this.apply(String(key), undefined);
    return true;
  }

  /** Creates an index that stays up to date: `const byAuthor = posts.indexBy((post) => post.authorId)`. */
  indexBy(keyOf: (record: Readonly<T>) => Key | undefined): Index<T> {
    const index = new Index(keyOf);
    for (const [key, record] of this.records) index.update(key, undefined, record);
    this.indexes.push(index);
    return index;
  }

  /** Applies a change that is already in the journal. */
  apply(key: string, record: unknown): void {
    const before = this.records.get(key);
    const after = record as T | undefined;
    if (after) this.records.set(key, after);
    else this.records.delete(key);
    for (const index of this.indexes) index.update(key, before, after);
  }
}

/** Groups the records of a collection, for example posts by their author. */
export class Index<T extends object> {
  private readonly groups = new Map<string, Map<string, Readonly<T>>>();

  constructor(private readonly groupOf: (record: Readonly<T>) => Key | undefined) {}

  /** The records in a group, in the order in which they joined it. */
  of(group: Key): Readonly<T>[] {
    return [...(this.groups.get(String(group))?.values() ?? [])];
  }

  count(group: Key): number {
    return this.groups.get(String(group))?.size ?? 0;
  }

  /** Moves a changed record from its old group to its new group. */
  update(key: string, before: Readonly<T> | undefined, after: Readonly<T> | undefined): void {
    const oldGroup = before && this.groupOf(before);
    const newGroup = after && this.groupOf(after);
    // A record that stays in its group also keeps its place there.
    if (oldGroup !== undefined && String(oldGroup) !== String(newGroup))
      this.groups.get(String(oldGroup))?.delete(key);
    if (newGroup === undefined || !after) return;
    const records = this.groups.get(String(newGroup)) ?? new Map<string, Readonly<T>>();
    this.groups.set(String(newGroup), records.set(key, after));
  }
}

function readJournal(path: string): Change[] {
  let text: string;
  try {
    text = readFileSync(path, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return [];
    throw error;
  }
  const lines = text.split('\n');
  // Drop the text after the last line break: it belongs to a change that a crash interrupted.
  lines.pop();
  return lines.map((line, index) => {
    try {
      return JSON.parse(line) as Change;
    } catch {
      throw new Error(`${path}: line ${index + 1} isn't valid JSON`);
    }
  });
}
