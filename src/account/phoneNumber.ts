/** The app accepts only mobile phone numbers from mainland China. */
export const isMainlandMobile = (text: string) => /^1[2-9]\d{9}$/.test(text);

/** Returns only the digits. Converts full-width digits, which Chinese keyboards can type, to ASCII. */
export const digitsIn = (text: string) => text.normalize('NFKC').replace(/\D/g, '');

/** Extracts the phone number from typed or pasted text, such as "+86 138 0013 8000". */
export function phoneDigits(text: string): string {
  return digitsIn(text)
    .replace(/^(00)?86(?=\d{11}$)/, '')
    .slice(0, 11);
}
