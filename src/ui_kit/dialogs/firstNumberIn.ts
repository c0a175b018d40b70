/** Brackets and dashes, also as wide as a character: such numbers are copied from elsewhere. */
const NUMBER = /[+\d][\d ().,;\u2010-\u2014-]*/;
/** Seven digits in a row end a number: what follows is no part of it. */
const NEXT_NUMBER = /(?<=\d{7})[ ,;]+(?=[+\d-]{7}).*/;
/** For callers within the country; from elsewhere a number with it reaches nobody. */
const ZERO_AT_HOME = /(?<=^(?:\+|00)[\d ]+)\(0\)/;

/** What to dial. Whoever wrote it may have put two numbers there, or words. An extension follows after a pause. */
export const firstNumberIn = (text: string): string =>
  (text.normalize('NFKC').match(NUMBER)?.[0] ?? '')
    .replace(NEXT_NUMBER, '')
    .replace(ZERO_AT_HOME, '')
    .replace(/[^\d+,;]|[,; ]+$/g, '');
