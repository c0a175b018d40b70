import { compareStructural } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import { ImChannel } from '@/api/client/im';
import { Product } from '@/api/client/product';
import { isSafetyCritical } from './isSafetyCritical';
import type { Mutation, MutationName, ProfileChanges, Subject, Value } from './mutations';
import { photoKey } from './photoKey';

/** What the phone knows about a value after it has sent a change and got no answer. */
export interface UnconfirmedWrite {
  /** The server's value before the change, undefined if it isn't known. */
  readonly confirmedValue: unknown;
  /** All values that the server may have received since then. */
  readonly unconfirmedValues: readonly unknown[];
}

/**
 * Fetches the server's current value. Changes that only have two states are missing here, because they can't
 * conflict. Resolves with undefined if the server refuses.
 */
const fetchRemoteValue: {
  readonly [Name in MutationName]?: (
    subject: Subject<Name>,
    value: Value<Name>,
  ) => Promise<Partial<Value<Name>> | undefined>;
} = {
  visible: async (postId) => (await ownPost(postId))?.visible,
  replyPerm: async (postId) => (await ownPost(postId))?.replyPerm,
  alias: async (_userId, { imUid = '' }) => {
    const info = await ImChannel.getInfo(imUid, { throwIfUnanswered: true });
    return info && { alias: info.remark };
  },
  pinPlace: async (number) => {
    const pins = await Product.getShadowList({ throwIfUnanswered: true });
    const pin = pins?.list.find(({ shadowNumber }) => shadowNumber === number);
    return pin && { latitude: pin.latitude, longitude: pin.longitude };
  },
};

type FetchRemoteValue = (subject: unknown, value: unknown) => Promise<unknown>;

const ownPost = (postId: number) => FeedPost.getDetail(postId, { silent: true, unanswered: 'throw' });

/**
 * Returns the server's value if it must win over this phone's change: another device has set it since, and
 * this phone's change doesn't protect the user more. Otherwise returns undefined.
 */
export async function findConflict(mutation: Mutation, unconfirmed: UnconfirmedWrite): Promise<unknown> {
  const { name, subject, value } = mutation;
  const fetchValue = fetchRemoteValue[name] as FetchRemoteValue | undefined;
  const remote = await fetchValue?.(subject, value);
  if (remote === undefined || !isChangedRemotely(remote, value, unconfirmed)) return undefined;
  return isSafetyCritical(mutation, remote) ? undefined : remote;
}

/**
 * Returns the fields of the server's profile that another device has changed and this phone would overwrite.
 */
export function remotelyChangedFields(
  profile: ProfileChanges,
  changes: ProfileChanges,
  { confirmedValue = {}, unconfirmedValues }: UnconfirmedWrite,
): ProfileChanges {
  const known = [confirmedValue, ...unconfirmedValues, changes] as ProfileChanges[];
  const isFieldChangedRemotely = (field: keyof ProfileChanges) =>
    field in changes &&
    field in (confirmedValue as ProfileChanges) &&
    !known.some((values) => isSameValue(field, values[field], profile[field]));
  const changedFields = Object.entries(profile).filter(([field]) =>
    // `isFace` describes the avatar, so it counts as changed if the avatar is.
    isFieldChangedRemotely(field === 'isFace' ? 'avatar' : (field as keyof ProfileChanges)),
  );
  return Object.fromEntries(changedFields);
}

function isSameValue(field: keyof ProfileChanges, one: unknown, other: unknown): boolean {
  // Signed URLs differ from reply to reply, so pictures are compared by their file names.
  const isPicture = field === 'avatar' || field === 'backgroundImage';
  if (isPicture && typeof one === 'string' && typeof other === 'string')
    return photoKey(one) === photoKey(other);
  return compareStructural(one, other);
}

/** Whether another device has set the server's value: this phone neither knew nor sent it. */
function isChangedRemotely(
  remote: unknown,
  value: unknown,
  { confirmedValue, unconfirmedValues }: UnconfirmedWrite,
): boolean {
  if (confirmedValue === undefined) return false;
  // This phone's value can have more fields than the server's.
  const containsRemote = (known: unknown) =>
    known === remote || compareStructural({ ...(known as object), ...(remote as object) }, known);
  return ![confirmedValue, ...unconfirmedValues, value].some(containsRemote);
}
