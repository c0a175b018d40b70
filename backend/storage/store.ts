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

/** One change as it stands in the journal: a record set, or (without a value) removed. */
interface Change {
  in: string;
  key: string;
  value?: unknown;
}

/**
 * State that outlives a restart: collections of plain JSON records, held in memory, with every change
 * appended to one journal file before the call returns. A killed process therefore loses nothing, and
 * the order of changes across collections is kept.
 */
export class Store {
  private readonly collections = new Map<string, Collection<object>>();
  private readonly file: number;
  private size: number;
  /** What `together` holds back until its work is done. */
  private held: string[] | undefined;

  constructor(folder: string) {
    mkdirSync(folder, { recursive: true });
    const path = join(folder, 'journal.jsonl');
    for (const change of readJournal(path)) this.collection(change.in).load(change.key, change.value);
    this.compact(path);
    this.file = openSync(path, 'a');
    this.size = fstatSync(this.file).size;
  }

  /** The collection of this name, made on first use. Its records must survive JSON (no bigint, no bytes). */
  collection<T extends object>(name: string): Collection<T> {
    let found = this.collections.get(name);
    if (!found) {
      found = new Collection((key, value) => this.append({ in: name, key, value }));
      this.collections.set(name, found);
    }
    return found as unknown as Collection<T>;
  }

  /** The next number of a series (record ids, versions): rises for ever, also after deletions and restarts. */
  nextNumber(series: string, first = 1): number {
    const counters = this.collection<{ last: number }>('counters');
    const last = (counters.get(series)?.last ?? first - 1) + 1;
    counters.put(series, { last });
    return last;
  }

  /**
   * Writes everything that changes during the work at its end, in one go: far quicker for thousands of records,
   * and a crash before leaves none of them.
   */
  async together(work: () => Promise<void>): Promise<void> {
    this.held = [];
    await work();
    const lines = this.held.join('');
    this.held = undefined;
    this.write(lines);
  }

  close(): void {
    closeSync(this.file);
  }

  private append(change: Change): void {
    const line = `${JSON.stringify(change)}\n`;
    if (this.held) this.held.push(line);
    else this.write(line);
  }

  private write(line: string): void {
    try {
      writeFileSync(this.file, line);
      this.size += Buffer.byteLength(line);
    } catch (error) {
      // A full disk takes the beginning of a line. Left there, it would spoil the next one, and with it the file.
      ftruncateSync(this.file, this.size);
      throw error;
    }
  }

  /** Writes only what is still there, aside first, so that a crash leaves either the old file or the new one. */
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

/** Records by key, in the order in which they were first put. Records are replaced, never changed in place. */
export class Collection<T extends object> {
  private readonly records = new Map<string, Readonly<T>>();
  private readonly groups: Group<T>[] = [];

  constructor(private readonly save: (key: string, value: T | undefined) => void) {}

  get size(): number {
    return this.records.size;
  }

  get(key: Key): Readonly<T> | undefined {
    return this.records.get(String(key));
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
    this.load(String(key), record);
    return record;
  }

  /** Replaces the given fields of a record that exists. */
  patch(key: Key, changes: Partial<T>): Readonly<T> {
    const record = this.get(key);
    if (!record) throw new Error(`No record "${key}" to change`);
    return this.put(key, { ...record, ...changes });
  }

  delete(key: Key): boolean {
    if (!this.has(key)) return false;
    this.save(String(key), undefined);
    this.load(String(key), undefined);
    return true;
  }

  /** A second way to find records, kept current: `const byAuthor = posts.groupBy(post => post.authorId)`. */
  groupBy(groupOf: (record: Readonly<T>) => Key | undefined): Group<T> {
    const group = new Group(groupOf);
    for (const [key, record] of this.records) group.replace(key, undefined, record);
    this.groups.push(group);
    return group;
  }

  /** Takes over a record that is in the journal already. */
  load(key: string, record: unknown): void {
    const before = this.records.get(key);
    const after = record as T | undefined;
    if (after) this.records.set(key, after);
    else this.records.delete(key);
    for (const group of this.groups) group.replace(key, before, after);
  }
}

export class Group<T extends object> {
  private readonly members = new Map<string, Map<string, Readonly<T>>>();

  constructor(private readonly groupOf: (record: Readonly<T>) => Key | undefined) {}

  /** The records of one group, in the order in which they joined it. */
  of(group: Key): Readonly<T>[] {
    return [...(this.members.get(String(group))?.values() ?? [])];
  }

  count(group: Key): number {
    return this.members.get(String(group))?.size ?? 0;
  }

  replace(key: string, before: Readonly<T> | undefined, after: Readonly<T> | undefined): void {
    const from = before && this.groupOf(before);
    const to = after && this.groupOf(after);
    if (from !== undefined && String(from) !== String(to)) this.members.get(String(from))?.delete(key);
    if (to === undefined || !after) return;
    const members = this.members.get(String(to)) ?? new Map<string, Readonly<T>>();
    this.members.set(String(to), members.set(key, after));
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
  // What follows the last line break was cut off while it was being written: that change never happened.
  lines.pop();
  return lines.map((line, index) => {
    try {
      return JSON.parse(line) as Change;
    } catch {
      throw new Error(`${path}: line ${index + 1} can't be read`);
    }
  });
}
