import type { JsonObject, JsonValue } from '@bufbuild/protobuf';
import type { Services } from '../services';
import { isJsonObject } from './readJson';

/**
 * An empty record of each kind, whose fields define the stored format. Timestamps are Unix times in
 * milliseconds. Places are stored as "club", the server's name for them.
 */
const emptyRecords = {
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

/** The ends of the cache keys, and the fields that identify a record. */
const storageKeys = { user: '_history_user', post: '_history_post', club: '_history_club' } as const;
const idFields = { user: 'user_id', post: 'post_id', club: 'club_id' } as const;

const MAX_FOOTPRINTS = 100;

type Kind = keyof typeof emptyRecords;

/** What the phone remembers about a profile, post or place that the user has opened recently. */
export type Footprint<Of extends Kind> = (typeof emptyRecords)[Of];

type Stores = Pick<Services, 'cache' | 'currentUser'>;

/**
 * Returns the profiles, posts or places that the user has opened recently, newest first. Damaged records are
 * left out.
 */
export async function readFootprints<Of extends Kind>(
  { cache, currentUser }: Stores,
  kind: Of,
): Promise<Footprint<Of>[]> {
  return readRecords(cache, currentUser.userKey(storageKeys[kind]), kind);
}

/**
 * Remembers that the user has opened a profile, post or place. Replaces an older record of the same item.
 * `footprint` must contain the item's id. Other fields may be missing.
 */
export function addFootprint<Of extends Kind>(
  stores: Stores,
  kind: Of,
  footprint: Partial<Footprint<Of>>,
): Promise<void> {
  const record = footprint as JsonObject;
  const id = record[idFields[kind]];
  return updateRecords(stores, kind, (records) => [record, ...withoutId(records, kind, id)]);
}

export function removeFootprint(stores: Stores, kind: Kind, id: number): Promise<void> {
  return updateRecords(stores, kind, (records) => withoutId(records, kind, id));
}

const withoutId = (records: readonly JsonObject[], kind: Kind, id: unknown) =>
  records.filter((record) => record[idFields[kind]] !== id);

/** Updates run one after the other, because two at the same time would overwrite each other. */
let lastUpdate: Promise<unknown> = Promise.resolve();

function updateRecords(
  { cache, currentUser }: Stores,
  kind: Kind,
  update: (records: readonly JsonObject[]) => JsonObject[],
): Promise<void> {
  const key = currentUser.userKey(storageKeys[kind]);
  const updated = lastUpdate.then(async () => {
    const records = await readRecords(cache, key, kind);
    await cache.cacheReplyJson(key, update(records).slice(0, MAX_FOOTPRINTS));
  });
  lastUpdate = updated.catch(() => {});
  return updated;
}

async function readRecords<Of extends Kind>(
  cache: Stores['cache'],
  key: string,
  kind: Of,
): Promise<Footprint<Of>[]> {
  const records = (await cache.readCachedList(key)) ?? [];
  const isReadable = (record: JsonValue): record is JsonObject =>
    isJsonObject(record) && typeof record[idFields[kind]] === 'number';
  return records.filter(isReadable).map((record) => withDefaults(record, emptyRecords[kind]));
}

/**
 * Adds missing fields and replaces those of the wrong type,
 * because earlier versions of the app stored other fields.
 */
function withDefaults<Fields extends object>(record: JsonObject, defaults: Fields): Fields {
  const fields = Object.entries(defaults).map(([name, defaultValue]) => {
    const value = record[name];
    return [name, typeof value === typeof defaultValue ? value : defaultValue];
  });
  return Object.fromEntries(fields);
}
