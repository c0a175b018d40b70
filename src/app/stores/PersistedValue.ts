import type { Services } from '../services';
import type { KeyOf } from './storedKeys';

/** A value that survives a restart. Classes that use it don't need to know where it is stored. */
export interface PersistedValue<Value> {
  /** The value that was stored when the app started. */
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
