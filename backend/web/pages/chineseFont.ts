/*
 * Finds the distinct Chinese characters in a text, picks the stylesheet's font rules whose ranges
 * contain at least one of them, and replaces each rule's file path with the file itself as base64.
 * Text without such characters yields an empty string.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';

const styles = createRequire(import.meta.url).resolve('@fontsource-variable/noto-sans-sc/index.css');
/**
 * Group 1 is the font's path, relative to the stylesheet. Group 2 is the list of character ranges.
 */
const part = /@font-face \{[^}]*?url\((.+?)\)[^}]*?unicode-range: (.+?);\s*\}/g;
const chinese = /\p{Script=Han}|[\u3000-\u303f\uff00-\uffef]/gu;

/**
 * Returns the CSS rules that embed a font for the Chinese characters in `text`, because some devices have no
 * Chinese font.
 */
export function chineseFontFor(text: string): string {
  const codes = [...new Set(text.match(chinese))].map((character) => character.codePointAt(0)!);
  const isNeeded = (range: string) => {
    // `4e00-4eff` becomes 0x4e00 to 0x4eff. A single code such as `3001` is both ends of its
    // range.
    const [first = 0, last = first] = range.split('-').map((code) => Number.parseInt(code, 16));
    return codes.some((code) => code >= first && code <= last);
  };
  return [...readFileSync(styles, 'utf8').matchAll(part)]
    .filter(([, , ranges = '']) => ranges.replaceAll('U+', '').split(',').some(isNeeded))
    .map(([rule, file = '']) => {
      const font = readFileSync(join(dirname(styles), file), 'base64');
      // Base64 contains no `$`, which `replace` would treat as a pattern.
      return rule.replace(file, `data:font/woff2;base64,${font}`);
    })
    .join('');
}
