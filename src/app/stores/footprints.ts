import type { JsonObject, JsonValue } from '@bufbuild/protobuf';
import type { Services } from '../services';

/** The stored records with default values. Timestamps are milliseconds since 1970. */
const defaults = {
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

/** The profiles, posts and places that the user has opened recently. They are stored separately for each account. */
const kinds = {
  user: { key: '_history_user', id: 'user_id' },
  post: { key: '_history_post', id: 'post_id' },
  club: { key: '_history_club', id: 'club_id' },
} as const;

type Kind = keyof typeof kinds;
type Needed = Pick<Services, 'cache' | 'currentUser'>;
export type Footprint<Of extends Kind> = (typeof defaults)[Of];

const MAX_FOOTPRINTS = 100;

/** Changes run one after the other. Two at the same time would overwrite each other. */
let writing: Promise<unknown> = Promise.resolve();

/** The newest record comes first. Damaged records are left out. */
export async function readFootprints<Of extends Kind>(
  { cache, currentUser }: Needed,
  kind: Of,
): Promise<Footprint<Of>[]> {
  const { key, id } = kinds[kind];
  const records = (await cache.readCachedList(currentUser.userKey(key))) ?? [];
  const isReadable = (record: JsonValue): record is JsonObject =>
    typeof (record as JsonObject | null)?.[id] === 'number';
  return records.filter(isReadable).map((record) => withDefaults(record, defaults[kind]));
}

/** Adds a record, and removes an older one with the same id. */
export const addFootprint = <Of extends Kind>(services: Needed, kind: Of, record: Partial<Footprint<Of>>) =>
  replace(services, kind, (record as JsonObject)[kinds[kind].id], [record as JsonObject]);

/** For content that the user may no longer see. */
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

/** Adds missing fields: earlier versions of the app may have stored fewer fields, or other types. */
function withDefaults<Fields extends object>(record: JsonObject, defaultRecord: Fields): Fields {
  const fields = Object.entries(defaultRecord).map(([name, defaultValue]) => [
    name,
    typeof record[name] === typeof defaultValue ? record[name] : defaultValue,
  ]);
  return Object.fromEntries(fields);
}
