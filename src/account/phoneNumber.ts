/** Eleven digits of a mobile number in mainland China, the only ones that the app takes. */
export const isMainlandMobile = (text: string) => /^1[2-9]\d{9}$/.test(text);

/** Chinese keyboards also write digits as wide as a character. */
export const digitsIn = (text: string) => text.normalize('NFKC').replace(/\D/g, '');

/** The number in what was typed or pasted, such as "+86 138 0013 8000", as far as it goes. */
export function phoneDigits(text: string): string {
  return digitsIn(text)
    .replace(/^(00)?86(?=\d{11}$)/, '')
    .slice(0, 11);
}
