import version1 from './1';
import version2 from './2';
import version3 from './3';
import version4 from './4';

export interface SchemaScript {
  version: number;
  sql: string;
}

/**
 * Scripts run in this order. Never edit a released script, except its comments, which `migrate` removes. Add a
 * new script instead.
 */
export const schemaScripts: readonly SchemaScript[] = [
  { version: 1, sql: version1 },
  { version: 2, sql: version2 },
  { version: 3, sql: version3 },
  { version: 4, sql: version4 },
];
