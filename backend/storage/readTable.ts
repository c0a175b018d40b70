import { readFileSync } from 'node:fs';

/** Reads a file with tab-separated values. Its first line contains the names of the columns. */
export function readTable<Column extends string>(file: URL): Record<Column, string>[] {
  const lines = readFileSync(file, 'utf8').trimEnd().split('\n');
  const [columns = [], ...rows] = lines.map((line) => line.split('\t'));
  return rows.map((cells) => {
    const entries = columns.map((column, index) => [column, cells[index] ?? '']);
    return Object.fromEntries(entries) as Record<Column, string>;
  });
}
