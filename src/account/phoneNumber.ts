/** Eleven digits of a mobile number in mainland China, the only ones that the app takes. */
export const isMainlandMobile = (text: string) => /^1[2-9]\d{9}$/.test(text);

/** The number in what was typed or pasted, such as "+86 138 0013 8000", as far as it goes. */
export function phoneDigits(text: string): string {
  const digits = text.replace(/\D/g, '');
  return digits.replace(/^86(?=\d{11}$)/, '').slice(0, 11);
}
