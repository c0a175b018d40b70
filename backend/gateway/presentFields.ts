import type { Message } from '@bufbuild/protobuf';

/** The fields that a request contains. A field with the value `false` is included, a missing optional field isn't. */
export function presentFields<T extends Message>(
  request: T,
): { [K in Exclude<keyof T, keyof Message>]-?: NonNullable<T[K]> } {
  const fields = Object.entries(request).filter(
    ([name, value]) => !name.startsWith('$') && value !== undefined,
  );
  return Object.fromEntries(fields) as ReturnType<typeof presentFields<T>>;
}
