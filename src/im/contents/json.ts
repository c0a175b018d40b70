export type JsonMap = { [key: string]: unknown };

export function isJsonMap(value: unknown): value is JsonMap {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** Strings are matched first, so that digits inside them stay as they are. */
const STRINGS_AND_NUMBERS = /"(?:[^"\\]+|\\.)*"|-?\d+(?:\.\d+)?(?:[eE][+-]?\d+)?/g;
const LONG_INTEGER = /^-?\d{16,}$/;

/** Reads JSON without damage to 64-bit ids: an integer that a JavaScript number can't hold becomes text. */
export function parseJson(text: string): unknown {
  // First of all, because the pattern above takes for ever with a string that has no end.
  const value = JSON.parse(text);
  if (!/\d{16}/.test(text)) return value;
  return JSON.parse(
    text.replace(STRINGS_AND_NUMBERS, (token) =>
      LONG_INTEGER.test(token) && !Number.isSafeInteger(Number(token)) ? `"${token}"` : token,
    ),
  );
}

/** A JSON object, or none for anything else. */
export function parseJsonMap(text: string): JsonMap | undefined {
  try {
    const value = parseJson(text);
    return isJsonMap(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

/** Other clients write numbers as text and the reverse: whatever reads as an integer is one, the rest is 0. */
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
