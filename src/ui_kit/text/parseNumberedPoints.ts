interface Point {
  /** As written in the text: "1." or "1、". */
  number: string;
  text: string;
}

/** Splits text into its first line and the numbered points on the other lines. */
export function parseNumberedPoints(text: string): { intro: string; points: Point[] } {
  const [intro = '', ...lines] = text.split('\n');
  const points = lines.map((line) => {
    const [, number = '', rest = line] = line.match(/^(\d+[、.])\s*(.*)$/) ?? [];
    return { number, text: rest };
  });
  return { intro, points };
}
