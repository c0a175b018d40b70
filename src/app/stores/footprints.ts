import type { JsonObject } from '@bufbuild/protobuf';
import type { Services } from '../services';

/** What the user has opened lately: whose pages, which posts, which places. The phone keeps it for each account. */
const kinds = {
  user: { key: '_history_user', id: 'user_id' },
  post: { key: '_history_post', id: 'post_id' },
  club: { key: '_history_club', id: 'club_id' },
} as const;

type Kind = keyof typeof kinds;
type Needed = Pick<Services, 'cache' | 'currentUser'>;

const MOST = 100;

/** One change after the other: two at once would lose one. */
let writing: Promise<unknown> = Promise.resolve();

/** Newest first. What can't be read is left out. */
export async function readFootprints({ cache, currentUser }: Needed, kind: Kind): Promise<JsonObject[]> {
  const records = await cache.readCachedList(currentUser.userKey(kinds[kind].key));
  return (records ?? []).filter(
    (record): record is JsonObject => typeof record === 'object' && record !== null,
  );
}

/** Each thing stands there once, with its last visit. */
export function addFootprint(services: Needed, kind: Kind, record: JsonObject): Promise<void> {
  const { key, id } = kinds[kind];
  const ownKey = services.currentUser.userKey(key);
  const write = async () => {
    const others = (await readFootprints(services, kind)).filter((other) => other[id] !== record[id]);
    await services.cache.cacheReplyJson(ownKey, [record, ...others].slice(0, MOST));
  };
  const written = writing.then(write);
  writing = written.catch(() => {});
  return written;
}
