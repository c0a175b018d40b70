import type { JsonObject } from '@bufbuild/protobuf';
import { TextContent } from '@/im/contents';

/** The content of a text message. */
export const textContent = (content: string): JsonObject => ({ type: TextContent.type, text: { content } });
