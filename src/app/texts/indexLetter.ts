/** For each of the `LETTERS`, the first Chinese character in pinyin order that starts with this letter. */
const FIRST_CHARACTERS = [...'阿八嚓哒妸发旮哈讥咔垃呣拏喔妑七呥仨他屲夕丫匝'];
const LETTERS = [...'ABCDEFGHJKLMNOPQRSTWXYZ'];
const pinyinOrder = new Intl.Collator('zh-Hans-CN-u-co-pinyin');

/** The letter under which a name is listed in an alphabetical index. */
export function indexLetter(name: string): string {
  const [first = '#'] = name;
  // The collator sorts this character by its other pronunciation, "zhong".
  if (first === '重') return 'C';
  if (first < '\u4e00' || first > '\u9fa5') return first.normalize('NFD')[0]!.toUpperCase();
  return (
    LETTERS[FIRST_CHARACTERS.findLastIndex((character) => pinyinOrder.compare(character, first) <= 0)] ?? 'A'
  );
}

/** Groups items by index letter, in alphabetical order. */
export function groupByLetter<Item extends { name: string }>(items: readonly Item[]): Map<string, Item[]> {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const letter = indexLetter(item.name);
    groups.set(letter, [...(groups.get(letter) ?? []), item]);
  }
  return new Map([...groups].sort(([a], [b]) => (a < b ? -1 : 1)));
}
