import { isJsonMap, type JsonMap, readIntFromJson, readNumberFromJson, readStringFromJson } from './json';

/** A field of a message's content, and how to read it from the JSON payload. */
interface Field<Value> {
  key: string;
  isSearchable?: boolean;
  /**
   * The field's key in payloads from old clients, which contain all fields at the top level. In kinds
   * whose fields are always there, it must be the same as `key`.
   */
  flatKey: string;
  /** The field's value in content that `create` makes, unless another value is given. */
  initial: Value;
  read(json: JsonMap, key: string): Value;
}

type Fields = Record<string, Field<unknown>>;
type ValuesOf<F extends Fields> = { -readonly [Name in keyof F]: F[Name] extends Field<infer V> ? V : never };

export function text(key: string, flatKey = key): Field<string> {
  return { key, flatKey, initial: '', read: readStringFromJson };
}

export function searchableText(key: string): Field<string> {
  return { ...text(key), isSearchable: true };
}

interface IntOptions {
  flatKey?: string;
  initial?: number;
  /** The field's value if a received payload doesn't contain the field. */
  missing?: number;
}

export function int(key: string, options: IntOptions = {}): Field<number> {
  const { flatKey = key, initial = 0, missing = 0 } = options;
  const read = (json: JsonMap, at: string) =>
    (json[at] ?? null) === null ? missing : readIntFromJson(json, at);
  return { key, flatKey, initial, read };
}

export function float(key: string): Field<number> {
  return { key, flatKey: key, initial: 0, read: readNumberFromJson };
}

export function jsonMap(key: string): Field<JsonMap> {
  const read = (json: JsonMap) => (isJsonMap(json[key]) ? json[key] : {});
  return { key, flatKey: key, initial: {}, read };
}

/**
 * Defines a kind of message content. `type` is the kind's number in the protocol. `key` is the key of the
 * JSON object that contains the fields. If `key` is empty, the fields are at the top level of the payload.
 *
 * For example, `contentKind(14, 'voice', { url: text('url') })` defines the content `{ type: 14, url }` with
 * the payload `{ "type": 14, "voice": { "url": … } }`.
 */
export function contentKind<const Type extends number, F extends Fields>(type: Type, key: string, fields: F) {
  type Content = { type: Type } & ValuesOf<F>;
  const entries = Object.entries(fields);
  const searchable = entries
    .filter(([, { isSearchable }]) => isSearchable)
    .map(([name]) => name as keyof Content);
  return {
    type,

    create(values: Partial<ValuesOf<F>> = {}): Content {
      const initial = Object.fromEntries(entries.map(([name, field]) => [name, field.initial]));
      return { type, ...(initial as ValuesOf<F>), ...values };
    },

    /**
     * Reads the fields of a payload. Old clients write them at the top level instead of in a nested object.
     */
    decode(payload: JsonMap): Content {
      const nested = payload[key];
      const content: JsonMap = { type };
      for (const [name, field] of entries) {
        content[name] = isJsonMap(nested)
          ? field.read(nested, field.key)
          : field.read(payload, field.flatKey);
      }
      return content as Content;
    },

    encode(content: Content): JsonMap {
      const json = Object.fromEntries(
        entries.map(([name, field]) => [field.key, content[name as keyof Content]]),
      );
      if (key === '') return { ...json, type };
      return entries.length === 0 ? { type } : { type, [key]: json };
    },

    searchText: (content: Content): string => searchable.map((name) => content[name]).join(' '),
  };
}

export type ContentOf<Kind extends { create(): unknown }> = ReturnType<Kind['create']>;
