export * from './kinds';
export * from './MessageContent';
export { decodeContent, encodeMessagePayload } from './payload';
