/*
 * Builds the JSON content of a text message from a string.
 */
import type { JsonObject } from '@bufbuild/protobuf';
import { TextContent } from '@/im/contents';

export const textContent = (content: string): JsonObject => ({ type: TextContent.type, text: { content } });
