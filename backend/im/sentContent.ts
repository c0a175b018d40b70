import { ContactContent } from '@/im/contents';
import { isJsonMap, type JsonMap } from '@/im/contents/json';
import { decodeContent } from '@/im/contents/payload';
import { contactKindOf } from '../people/contactCards';
import type { Stores } from '../stores';
import { cardOf, isCard } from './cards';

/** Keys of the addresses of pictures, voices and videos. */
const addresses = new Set(['url', 'cover', 'coverUrl']);

/**
 * What somebody sends, as it may reach others. Of a card only what it names counts: what it shows is written here, so
 * that none poses as something else, and nothing comes back for one with nothing behind it. Addresses go without their
 * queries, by which a sender would say how others' phones draw them.
 */
export function sentContent(stores: Stores, content: JsonMap): JsonMap | undefined {
  const type = Number(content.type);
  if (type === ContactContent.type) return withKnownKind(content);
  if (!isCard(type)) return withoutQueries(content);
  const { id } = decodeContent(type, content) as { id: number };
  const card = cardOf(stores, type, id);
  return card && { ...content, ...card };
}

/** "Quon Support" is no kind of contact, and has no seal to show. */
function withKnownKind(content: JsonMap): JsonMap | undefined {
  const { name, icon, text } = decodeContent(ContactContent.type, content) as ContactContent;
  const kind = contactKindOf(name, icon);
  return kind && { ...content, contact: { ...kind, content: text } };
}

function withoutQueries(content: JsonMap): JsonMap {
  const plain = (key: string, value: unknown) => {
    if (isJsonMap(value)) return withoutQueries(value);
    return typeof value === 'string' && addresses.has(key) ? value.replace(/[?#].*/s, '') : value;
  };
  return Object.fromEntries(Object.entries(content).map(([key, value]) => [key, plain(key, value)]));
}
