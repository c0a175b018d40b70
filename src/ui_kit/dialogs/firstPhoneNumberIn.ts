/** Matches phone numbers with brackets and any kind of dash. A match can contain several numbers. */
const NUMBERS = /[+\d][\d ().,;\u2010-\u2014-]*/;
/** Matches all text after the first number if another number follows. Numbers have at least seven digits. */
const SECOND_NUMBER = /(?<=\d{7})[ ,;]+(?=[+\d-]{7}).*/;
/** The "(0)" in "+49 (0)30" is dialled only within the country. */
const TRUNK_PREFIX = /(?<=^(?:\+|00)[\d ]+)\(0\)/;

/**
 * Returns the first phone number in a text that a user wrote, ready to be dialled, or an empty string. A
 * comma in the result is a pause before the extension.
 */
export function firstPhoneNumberIn(text: string): string {
  const [numbers = ''] = text.normalize('NFKC').match(NUMBERS) ?? [];
  return numbers
    .replace(SECOND_NUMBER, '')
    .replace(TRUNK_PREFIX, '')
    .replace(/[^\d+,;]|[,; ]+$/g, '');
}
