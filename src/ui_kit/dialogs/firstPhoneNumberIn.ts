/** Matches phone numbers with brackets and any kind of dash. A match can contain several numbers. */
const NUMBERS = /[+\d][\d ().,;\u2010-\u2014-]*/;
/** Matches all text after the first number if another number follows. Numbers have at least seven digits. */
const SECOND_NUMBER = /(?<=\d{7})[ ,;]+(?=[+\d-]{7}).*/;
/** The "(0)" in "+49 (0)30" is dialed only within the country. */
const TRUNK_PREFIX = /(?<=^(?:\+|00)[\d ]+)\(0\)/;

/**
 * Finds the first phone number in text that a user has written, and returns it in a form that can be dialed.
 * Returns an empty string if there is none. A comma in the result is a pause before the extension.
 */
export function firstPhoneNumberIn(text: string): string {
  const [numbers = ''] = text.normalize('NFKC').match(NUMBERS) ?? [];
  return numbers
    .replace(SECOND_NUMBER, '')
    .replace(TRUNK_PREFIX, '')
    .replace(/[^\d+,;]|[,; ]+$/g, '');
}
