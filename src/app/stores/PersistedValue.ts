import type { Services } from '../services';
import type { KeyOf } from './storedKeys';

/** One value that outlives the app, for who needn't know where it is kept. */
export interface PersistedValue<Value> {
  /** As an earlier run of the app has left it. */
  readonly initialValue: Value;
  save(value: Value): unknown;
}

export const persistedValueAt = <Value>(
  { store, reportError }: Pick<Services, 'store' | 'reportError'>,
  key: KeyOf<'string'>,
  defaultValue: Value,
): PersistedValue<Value> => ({
  initialValue: store.readJson(key, defaultValue),
  save: (value) => store.setString(key, JSON.stringify(value)).catch(reportError),
});
