/** One sound for each letter that a Chinese syllable can begin with: the first character that a dictionary lists there. */
const INITIALS = [...'阿八嚓哒妸发旮哈讥咔垃呣拏喔妑七呥仨他屲夕丫匝'];
const LETTERS = [...'ABCDEFGHJKLMNOPQRSTWXYZ'];
const bySound = new Intl.Collator('zh-Hans-CN-u-co-pinyin');

/** The letter under which a name stands in an index. */
export function indexLetter(name: string): string {
  const [first = '#'] = name;
  // Its more common reading is another one.
  if (first === '重') return 'C';
  if (first < '\u4e00' || first > '\u9fa5') return first.normalize('NFD')[0]!.toUpperCase();
  return LETTERS[INITIALS.findLastIndex((initial) => bySound.compare(initial, first) <= 0)] ?? 'A';
}

/** What stands under each letter, in the order of the letters. */
export function groupByLetter<Item extends { name: string }>(items: readonly Item[]): Map<string, Item[]> {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const letter = indexLetter(item.name);
    groups.set(letter, [...(groups.get(letter) ?? []), item]);
  }
  return new Map([...groups].sort(([a], [b]) => (a < b ? -1 : 1)));
}
