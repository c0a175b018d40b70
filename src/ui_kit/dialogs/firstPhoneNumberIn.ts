/** Users paste numbers with brackets and several kinds of dashes. */
const NUMBER = /[+\d][\d ().,;\u2010-\u2014-]*/;
/** Seven digits in a row complete a number, so that seven more behind a separator are another number. */
const SECOND_NUMBER = /(?<=\d{7})[ ,;]+(?=[+\d-]{7}).*/;
/** The "(0)" in "+49 (0)30". It is dialled only within the country. */
const TRUNK_PREFIX = /(?<=^(?:\+|00)[\d ]+)\(0\)/;

/**
 * Returns the first phone number in a text that a user wrote, ready to be dialled, or an empty string. A comma in the
 * result is a pause before the extension.
 */
export const firstPhoneNumberIn = (text: string): string =>
  (text.normalize('NFKC').match(NUMBER)?.[0] ?? '')
    .replace(SECOND_NUMBER, '')
    .replace(TRUNK_PREFIX, '')
    .replace(/[^\d+,;]|[,; ]+$/g, '');
