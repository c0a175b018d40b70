import type { Language } from '../formatting';
import { readTable } from '../storage/readTable';

/** A row of people.tsv. */
export interface SeedPerson {
  /** Name of a file in faces/. */
  face: string;
  nickname: string;
  /** A topic such as "#hiking" must be followed by a space. */
  intro: string;
  birthday: string;
  city: string;
  hometown: string;
  height: number;
  weight: number;
  /** The id of the role: 1 Tp, 2 Btm, 3 Vers, 4 VersTp, 5 VersBtm, 6 Side, 7 other, 0 hidden. */
  role: number;
  language: Language;
  /** Special properties of the person: see `markPerson`. */
  marks: string[];
}

/** The two demo accounts come first, and then the test accounts. */
export const people = readPeople('people.tsv');

/** People without a city. They are created near a user who would otherwise see nobody on the map. */
export const travellers = readPeople('travellers.tsv');

function readPeople(file: string): SeedPerson[] {
  const rows = readTable<keyof SeedPerson>(new URL(file, import.meta.url));
  return rows.map((row) => ({
    ...row,
    height: Number(row.height),
    weight: Number(row.weight),
    role: Number(row.role),
    language: row.language === 'en' ? 'en' : 'zh',
    marks: row.marks.split(' ').filter(Boolean),
  }));
}
