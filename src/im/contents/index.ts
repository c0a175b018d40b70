export * from './kinds';
export * from './MessageContent';
export { decodeContent, encodeMessagePayload, searchText } from './payload';
