import { compareStructural } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import { ImChannel } from '@/api/client/im';
import { Product } from '@/api/client/product';
import { isSafetyCritical } from './isSafetyCritical';
import type { MutationName, ProfileChanges, Subject, Value } from './mutations';
import { photoKey } from './photoKey';

/** A change that was sent without an answer. */
export interface UnconfirmedWrite {
  /** The server's value before the change, undefined if it isn't known. */
  readonly confirmedValue: unknown;
  /** All values that the server may have received since then. */
  readonly unconfirmedValues: readonly unknown[];
}

/**
 * Fetches the server's current value of changes that have more than two states. Resolves with undefined if the server
 * refuses.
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
    const info = await ImChannel.getInfo(imUid, true);
    return info && { alias: info.remark };
  },
  pinPlace: async (number) => {
    const pins = await Product.getShadowList(true);
    const pin = pins?.list.find(({ shadowNumber }) => shadowNumber === number);
    return pin && { latitude: pin.latitude, longitude: pin.longitude };
  },
};

const ownPost = (postId: number) => FeedPost.getDetail(postId, { silent: true, unanswered: 'throw' });

/**
 * Returns the server's value if another device has changed it since this phone last knew it. That value wins, unless
 * this phone's change protects the user more.
 */
export async function findConflict(
  { name, subject, value }: { name: MutationName; subject: unknown; value: unknown },
  unconfirmed: UnconfirmedWrite,
): Promise<unknown> {
  const remote = await fetchRemoteValue[name]?.(subject as never, value as never);
  const counts =
    remote !== undefined &&
    isChangedRemotely(remote, value, unconfirmed) &&
    !isSafetyCritical(name, value, subject, remote);
  return counts ? remote : undefined;
}

/**
 * The fields of a profile that another device has changed. `isFace` describes the avatar, so it counts as changed if
 * the avatar is.
 */
export function remotelyChangedFields(
  profile: ProfileChanges,
  changes: ProfileChanges,
  unconfirmed: UnconfirmedWrite,
): ProfileChanges {
  const [remote, local, confirmedValue] = [
    withComparablePictures(profile),
    withComparablePictures(changes),
    withComparablePictures(unconfirmed.confirmedValue),
  ];
  const unconfirmedValues = unconfirmed.unconfirmedValues.map(withComparablePictures);
  const isFieldChangedRemotely = (field: string) =>
    field in local &&
    field in confirmedValue &&
    isChangedRemotely({ [field]: remote[field] }, local, { confirmedValue, unconfirmedValues });
  const others = Object.entries(profile).filter(([field]) =>
    isFieldChangedRemotely(field === 'isFace' ? 'avatar' : field),
  );
  return Object.fromEntries(others);
}

/** Reduces the addresses of pictures to their file names, because their signatures differ from reply to reply. */
function withComparablePictures(profile: unknown): Record<string, unknown> {
  const entries = Object.entries(Object(profile)).map(([field, value]) => {
    const isPicture = field === 'avatar' || field === 'backgroundImage';
    return [field, isPicture ? photoKey(value as string) : value];
  });
  return Object.fromEntries(entries);
}

/** Whether the server's value can't come from this phone. */
function isChangedRemotely(
  remote: unknown,
  value: unknown,
  { confirmedValue, unconfirmedValues }: UnconfirmedWrite,
): boolean {
  // The phone's value can have more fields than the server's.
  const isPartOf = (state: unknown) =>
    state === remote || compareStructural({ ...(state as object), ...(remote as object) }, state);
  return confirmedValue !== undefined && ![confirmedValue, ...unconfirmedValues, value].some(isPartOf);
}
