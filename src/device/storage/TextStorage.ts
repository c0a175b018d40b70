/*
 * Stores texts by key in a table, unchanged, passing each call straight on.
 */
import type { Table } from './Table';

export interface TextStorage {
  readAll(): Promise<Map<string, string>>;
  write(key: string, text: string): Promise<void>;
  remove(key: string): Promise<void>;
}

export class PlainStorage implements TextStorage {
  constructor(private readonly texts: Table<string>) {}

  readAll(): Promise<Map<string, string>> {
    return this.texts.readAll();
  }

  write(key: string, text: string): Promise<void> {
    // Replaces an existing text, whereas the table's `add` would reject a key that has a value.
    return this.texts.write(new Map([[key, text]]));
  }

  remove(key: string): Promise<void> {
    return this.texts.remove([key]);
  }
}
