import { isJsonMap, type JsonMap, readIntFromJson, readNumberFromJson, readStringFromJson } from './json';

/** One field of a content: its key in the payload, and how it is read. */
interface Field<Value> {
  key: string;
  /** The message search looks at it. */
  isSearched?: boolean;
  /** Its key where the fields lie at the top level of the payload. */
  flatKey: string;
  /** The value in a new content. */
  initial: Value;
  read(json: JsonMap, key: string): Value;
}

type Fields = Record<string, Field<unknown>>;
type ValuesOf<F extends Fields> = { -readonly [Name in keyof F]: F[Name] extends Field<infer V> ? V : never };

export function text(key: string, flatKey = key): Field<string> {
  return { key, flatKey, initial: '', read: readStringFromJson };
}

/** What somebody wrote, and may look for later. */
export function words(key: string): Field<string> {
  return { ...text(key), isSearched: true };
}

export function int(key: string, options: { flatKey?: string; initial?: number; missing?: number } = {}) {
  const { flatKey = key, initial = 0, missing = 0 } = options;
  const read = (json: JsonMap, at: string) =>
    (json[at] ?? null) === null ? missing : readIntFromJson(json, at);
  return { key, flatKey, initial, read } satisfies Field<number>;
}

export function real(key: string): Field<number> {
  return { key, flatKey: key, initial: 0, read: readNumberFromJson };
}

export function map(key: string): Field<JsonMap> {
  const read = (json: JsonMap) => (isJsonMap(json[key]) ? json[key] : {});
  return { key, flatKey: key, initial: {}, read };
}

/**
 * One kind of message content. From this one table come the content's type, a new content, and its reading
 * and writing. `key` names the object inside the payload that holds the fields; without it they lie at the top.
 */
export function contentKind<const Type extends number, F extends Fields>(type: Type, key: string, fields: F) {
  type Content = { type: Type } & ValuesOf<F>;
  const entries = Object.entries(fields);
  const searched = entries.filter(([, { isSearched }]) => isSearched).map(([name]) => name as keyof Content);
  return {
    type,

    create(values: Partial<ValuesOf<F>> = {}): Content {
      const initial = Object.fromEntries(entries.map(([name, field]) => [name, field.initial]));
      return { type, ...(initial as ValuesOf<F>), ...values };
    },

    /** Accepts the nested and the flat form: old clients write every kind flat. */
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
      const own = Object.fromEntries(
        entries.map(([name, field]) => [field.key, content[name as keyof Content]]),
      );
      if (key === '') return { ...own, type };
      return entries.length === 0 ? { type } : { type, [key]: own };
    },

    /** What the message search looks at. */
    searchText: (content: Content): string => searched.map((name) => content[name]).join(' '),
  };
}

export type ContentOf<Kind extends { create(): unknown }> = ReturnType<Kind['create']>;
