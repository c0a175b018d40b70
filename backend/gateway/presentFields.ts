import type { Message } from '@bufbuild/protobuf';

/** The fields that a request contains, even if their value is `false`. Leaves out missing optional fields. */
export function presentFields<T extends Message>(
  request: T,
): { [K in Exclude<keyof T, keyof Message>]-?: NonNullable<T[K]> } {
  const fields = Object.entries(request).filter(
    ([name, value]) => !name.startsWith('$') && value !== undefined,
  );
  return Object.fromEntries(fields) as ReturnType<typeof presentFields<T>>;
}
