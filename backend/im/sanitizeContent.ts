import { ContactContent } from '@/im/contents';
import { isJsonMap, type JsonMap } from '@/im/contents/json';
import { decodeContent } from '@/im/contents/payload';
import { contactKindOf } from '../people/contactCards';
import type { Stores } from '../stores';
import { createCard, isCard } from './cards';

/** Keys that contain the URLs of pictures, voice messages and videos. */
const urlKeys = new Set(['url', 'cover', 'coverUrl']);

/**
 * Cleans the content of a user's message before others receive it.
 *
 * A card that links to a post, user or place is rebuilt from its id, so that it can't be forged. Returns
 * undefined if the post, user or place doesn't exist or isn't public.
 *
 * Removes the query from media URLs, because the sender could use it to change how others see the file.
 */
export function sanitizeContent(stores: Stores, content: JsonMap): JsonMap | undefined {
  const type = Number(content.type);
  if (type === ContactContent.type) return withKnownKind(content);
  if (!isCard(type)) return withoutQueries(content);
  const { id } = decodeContent(type, content) as { id: number };
  const card = createCard(stores, type, id);
  return card && { ...content, ...card };
}

/**
 * Replaces the name and icon of contact details, such as a WeChat id, with the official ones. Returns
 * undefined for an unknown kind, because it could imitate an official one.
 */
function withKnownKind(content: JsonMap): JsonMap | undefined {
  const { name, icon, text } = decodeContent(ContactContent.type, content) as ContactContent;
  const kind = contactKindOf(name, icon);
  return kind && { ...content, contact: { ...kind, content: text } };
}

function withoutQueries(content: JsonMap): JsonMap {
  const plain = (key: string, value: unknown) => {
    if (isJsonMap(value)) return withoutQueries(value);
    return typeof value === 'string' && urlKeys.has(key) ? value.replace(/[?#].*/s, '') : value;
  };
  return Object.fromEntries(Object.entries(content).map(([key, value]) => [key, plain(key, value)]));
}
