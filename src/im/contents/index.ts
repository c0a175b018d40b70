export * from './kinds';
export * from './MessageContent';
export { decodeContent, encodeMessagePayload, foundWords, searchText, withoutMarkup } from './payload';
