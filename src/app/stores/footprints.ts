import type { JsonObject, JsonValue } from '@bufbuild/protobuf';
import type { Services } from '../services';

/** The records as the phone keeps them; times are milliseconds since 1970. */
const empty = {
  user: {
    user_id: 0,
    im_uid: '',
    nickname: '',
    avatar: '',
    age: 0,
    height: 0,
    weight: 0,
    role: 0,
    vip_level: 0,
    is_verified: false,
    timestamp: 0,
  },
  post: { post_id: 0, user_id: 0, type: 0, content: '', image: '', like_count: 0 },
  club: { club_id: 0, icon: '', name: '', address: '', longitude: 0, latitude: 0, timestamp: 0 },
};

/** What the user has opened lately: whose pages, which posts, which places. The phone keeps it for each account. */
const kinds = {
  user: { key: '_history_user', id: 'user_id' },
  post: { key: '_history_post', id: 'post_id' },
  club: { key: '_history_club', id: 'club_id' },
} as const;

type Kind = keyof typeof kinds;
type Needed = Pick<Services, 'cache' | 'currentUser'>;
export type Footprint<Of extends Kind> = (typeof empty)[Of];

const MAX_FOOTPRINTS = 100;

/** One change after the other: two at once would lose one. */
let writing: Promise<unknown> = Promise.resolve();

/** Newest first. What can't be read is left out. */
export async function readFootprints<Of extends Kind>(
  { cache, currentUser }: Needed,
  kind: Of,
): Promise<Footprint<Of>[]> {
  const { key, id } = kinds[kind];
  const records = (await cache.readCachedList(currentUser.userKey(key))) ?? [];
  const isReadable = (record: JsonValue): record is JsonObject =>
    typeof (record as JsonObject | null)?.[id] === 'number';
  return records.filter(isReadable).map((record) => completed(record, empty[kind]));
}

/** Each thing stands there once, with its last visit. */
export const addFootprint = <Of extends Kind>(services: Needed, kind: Of, record: Partial<Footprint<Of>>) =>
  replace(services, kind, (record as JsonObject)[kinds[kind].id], [record as JsonObject]);

/** What the user may see no more leaves no copy of what it said. */
export const removeFootprint = (services: Needed, kind: Kind, id: number) => replace(services, kind, id, []);

function replace(services: Needed, kind: Kind, id: unknown, newest: JsonObject[]): Promise<void> {
  const { key, id: idField } = kinds[kind];
  const ownKey = services.currentUser.userKey(key);
  const write = async () => {
    const known = (await readFootprints(services, kind)) as JsonObject[];
    const others = known.filter((other) => other[idField] !== id);
    await services.cache.cacheReplyJson(ownKey, [...newest, ...others].slice(0, MAX_FOOTPRINTS));
  };
  const written = writing.then(write);
  writing = written.catch(() => {});
  return written;
}

/** Earlier versions of the app may have kept less, or something else. */
function completed<Whole extends object>(record: JsonObject, whole: Whole): Whole {
  const fields = Object.entries(whole).map(([name, none]) => [
    name,
    typeof record[name] === typeof none ? record[name] : none,
  ]);
  return Object.fromEntries(fields);
}
