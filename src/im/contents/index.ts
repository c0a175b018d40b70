export * from './kinds';
export * from './MessageContent';
export { decodeContent, encodeMessagePayload } from './payload';
export { listPreview, type Preview, previewText, quotePreview } from './previews';
