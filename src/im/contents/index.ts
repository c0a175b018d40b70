export * from './kinds';
export * from './MessageContent';
export { decodeContent, encodeMessagePayload } from './payload';
export { pickSearchResultText, searchText, withoutMarkup } from './searchText';
