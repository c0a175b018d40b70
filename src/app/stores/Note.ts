import type { Services } from '../services';
import type { KeyOf } from './storedKeys';

/** One value that outlives the app, for who needn't know where it is kept. */
export interface Note<Value> {
  /** As an earlier run of the app has left it. */
  readonly kept: Value;
  keep(value: Value): unknown;
}

export const noteAt = <Value>(
  { store, reportError }: Pick<Services, 'store' | 'reportError'>,
  key: KeyOf<'string'>,
  missing: Value,
): Note<Value> => ({
  kept: store.readJson(key, missing),
  keep: (value) => store.setString(key, JSON.stringify(value)).catch(reportError),
});
