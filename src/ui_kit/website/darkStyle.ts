/**
 * Turns a table of selectors and colors into one CSS string when the module loads.
 * `loadFramedPage` adds it at the end of a dark page's head.
 */
const TEXT = '#e0e0e0';

/**
 * Order matters: between matching selectors of equal specificity, the later row wins. An element
 * with the classes `box` and `btn` gets `#3d3d3d`, not `#2d2d2d`.
 */
const rules: [selectors: string, colors: Record<string, string>][] = [
  ['body', { 'background-color': '#1e1e1e', color: TEXT }],
  ['p, h1, h2, h3, h4, h5, h6, span, div, li, td', { color: TEXT }],
  ['a', { color: '#64b5f6' }],
  ['.container, .card, .panel, .box, .content, .item', { 'background-color': '#2d2d2d', color: TEXT }],
  ['input, textarea, select', { 'background-color': '#2d2d2d', color: TEXT, 'border-color': '#404040' }],
  ['button, .btn', { 'background-color': '#3d3d3d', color: TEXT, 'border-color': '#404040' }],
  ['.highlight-box', { 'background-color': '#2d2d2d', color: TEXT, 'border-left-color': '#555' }],
  ['table', { 'background-color': '#2d2d2d' }],
  ['table th', { 'background-color': '#3d3d3d', color: TEXT, 'border-color': '#555' }],
  ['table td', { 'background-color': '#2d2d2d', color: TEXT, 'border-color': '#555' }],
  ['.highlight, .note, .tip, .warning, .info', { 'background-color': '#2d2d2d', color: TEXT }],
];

/** A style sheet that makes any web page dark. */
export const darkStyle = rules
  .map(([selectors, colors]) => {
    // Without `!important`, the page's inline styles and more specific selectors would win. The
    // row for `a` becomes `a { color: #64b5f6 !important; }`.
    const declarations = Object.entries(colors).map(([name, color]) => `${name}: ${color} !important;`);
    return `${selectors} { ${declarations.join(' ')} }`;
  })
  .join('\n');
