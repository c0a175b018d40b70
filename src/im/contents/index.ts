export * from './kinds';
export * from './MessageContent';
export {
  decodeContent,
  encodeMessagePayload,
  pickSearchResultText,
  searchText,
  withoutMarkup,
} from './payload';
