/*
 * Implements `Table` on a `Map` that tests can also inspect or alter directly through `values`.
 */
import type { Table } from './Table';

/** A table in memory, for tests. */
export class MemoryTable<Value> implements Table<Value> {
  constructor(readonly values = new Map<string, Value>()) {}

  read = async (key: string) => this.values.get(key);
  /**
   * Returns a copy, so later writes don't change a result that the caller already holds.
   */
  readAll = async () => new Map(this.values);
  keys = async () => [...this.values.keys()];
  write = async (entries: ReadonlyMap<string, Value>) => {
    for (const [key, value] of entries) this.values.set(key, value);
  };
  add = async (key: string, value: Value) => {
    // Keeps the first value, and rejects with the error name that IndexedDB uses for duplicate
    // keys.
    if (this.values.has(key)) throw new DOMException('', 'ConstraintError');
    this.values.set(key, value);
  };
  remove = async (keys: readonly string[]) => {
    for (const key of keys) this.values.delete(key);
  };
}
