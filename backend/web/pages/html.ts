/*
 * Builds HTML from template strings and wraps it in a complete page. Nested `html` results stay
 * intact because they are `Markup`, while plain strings and numbers are escaped on insertion.
 * `page` adds the shared style and a font for the characters in its content.
 */
import type { Language } from '../../formatting';
import { chineseFontFor } from './chineseFont';

/** A piece of HTML. The `html` template function inserts `Markup` unchanged, and escapes all other values. */
export class Markup {
  constructor(readonly text: string) {}
}

type Value = Markup | string | number | Value[];

export function html(parts: TemplateStringsArray, ...values: Value[]): Markup {
  // `parts` has one more element than `values`, so nothing follows the last part.
  return new Markup(parts.map((part, n) => part + (n < values.length ? write(values[n]!) : '')).join(''));
}

function write(value: Value): string {
  if (Array.isArray(value)) return value.map(write).join('');
  if (value instanceof Markup) return value.text;
  // `<` becomes `&#60;`. A single quote stays as it is, so attributes in templates need double
  // quotes.
  return String(value).replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);
}

const style = new Markup(`
  body { margin: 0 auto; max-width: 640px; padding: 24px 20px 48px; background: #fff; color: #14151a;
         font: 15px/1.7 'Noto Sans SC Variable', system-ui, sans-serif; }
  h1 { font-size: 22px; line-height: 1.3; }
  h2 { font-size: 18px; margin-top: 40px; }
  li { margin: 10px 0; }
  img { display: block; width: 100%; max-height: 70vh; object-fit: cover; border-radius: 16px; }
  a { color: #277cfd; text-decoration: none; }
  .open { display: inline-block; padding: 10px 20px; border-radius: 22px; background: #277cfd; color: #fff; }
  @media (prefers-color-scheme: dark) { body { background: #161617; color: #e6e6e8; } }
`);

export function page(language: Language, title: string, content: Markup): Markup {
  // The CSS is `Markup` because browsers don't decode character references inside `<style>`.
  return html`<!doctype html>
<html lang="${language}">
  <meta charset="utf-8">
  <meta name="viewport" content="width=device-width, initial-scale=1">
  <title>${title}</title>
  <style>${new Markup(chineseFontFor(content.text))}${style}</style>
  <body>${content}</body>
</html>`;
}
