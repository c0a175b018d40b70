/** Whether the browser supports the newest features that the app requires. */
export const isBrowserSupported: boolean =
  'highlights' in CSS && 'any' in AbortSignal && 'canParse' in URL && 'Segmenter' in Intl;
