/** Whether the browser has the newest features that the app can't do without. */
export const isBrowserSupported: boolean =
  'highlights' in CSS && 'any' in AbortSignal && 'canParse' in URL && 'Segmenter' in Intl;
