import type { Message } from '@bufbuild/protobuf';

/** Returns all fields of a request except the optional ones that are missing. */
export function presentFields<T extends Message>(
  request: T,
): { [K in Exclude<keyof T, keyof Message>]-?: NonNullable<T[K]> } {
  const fields = Object.entries(request).filter(
    ([name, value]) => !name.startsWith('$') && value !== undefined,
  );
  return Object.fromEntries(fields) as ReturnType<typeof presentFields<T>>;
}
