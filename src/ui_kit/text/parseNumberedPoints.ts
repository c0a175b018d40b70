interface Point {
  /** As it stands in the text: "1." or "1、". */
  number: string;
  text: string;
}

/** A text whose lines after the first are points with numbers of their own. */
export function parseNumberedPoints(text: string): { intro: string; points: Point[] } {
  const [intro = '', ...lines] = text.split('\n');
  const points = lines.map((line) => {
    const [, number = '', said = line] = line.match(/^(\d+[、.])\s*(.*)$/) ?? [];
    return { number, text: said };
  });
  return { intro, points };
}
