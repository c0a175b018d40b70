import type { JsonObject, JsonValue } from '@bufbuild/protobuf';
import type { Table } from '@/device/storage/Table';

/** Parses an entry that is stored as JSON. Returns undefined if the entry is missing or damaged. */
export async function readJson(table: Table<string>, key: string): Promise<JsonValue | undefined> {
  try {
    const text = await table.read(key);
    return text === undefined ? undefined : JSON.parse(text);
  } catch {
    return undefined;
  }
}

export const isJsonObject = (value: JsonValue | undefined): value is JsonObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
