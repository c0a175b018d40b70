export type JsonMap = { [key: string]: unknown };

export function isJsonMap(value: unknown): value is JsonMap {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/**
 * Finds numbers in JSON. The pattern also matches strings, so that `parseJson` doesn't change digits inside
 * them.
 */
const STRINGS_AND_NUMBERS = /"(?:[^"\\]+|\\.)*"|-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/g;
const LONG_INTEGER = /^-?\d{16,}$/;

/**
 * Like `JSON.parse`, but returns large integers, such as 64-bit ids, as strings, because JavaScript numbers
 * would round them.
 */
export function parseJson(text: string): unknown {
  // This call also rejects unterminated strings, on which the pattern below would be extremely slow.
  const value = JSON.parse(text);
  if (!/\d{16}/.test(text)) return value;
  return JSON.parse(
    text.replace(STRINGS_AND_NUMBERS, (token) =>
      LONG_INTEGER.test(token) && !Number.isSafeInteger(Number(token)) ? `"${token}"` : token,
    ),
  );
}

/** Returns undefined if the string isn't a JSON object. */
export function parseJsonMap(text: string): JsonMap | undefined {
  try {
    const value = parseJson(text);
    return isJsonMap(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Reads an integer. Also accepts integers in strings, because other clients send them. Returns 0 for anything
 * else.
 */
export function readIntFromJson(json: JsonMap, key: string): number {
  return Math.trunc(readNumberFromJson(json, key));
}

export function readNumberFromJson(json: JsonMap, key: string): number {
  const value = json[key];
  const number = typeof value === 'string' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : 0;
}

export function readStringFromJson(json: JsonMap, key: string): string {
  const value = json[key];
  return value === null || value === undefined || typeof value === 'object' ? '' : String(value);
}
