export * from './kinds';
export * from './MessageContent';
export { decodeContent, encodeMessagePayload } from './payload';
export { listPreview, type Preview } from './previews';
export { previewText } from './previewText';
