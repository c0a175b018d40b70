import { compareStructural } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import { ImChannel } from '@/api/client/im';
import { Product } from '@/api/client/product';
import { isSafetyCritical } from './isSafetyCritical';
import type { MutationName, ProfileChanges, Subject, Value } from './mutations';
import { photoKey } from './photoKey';

/** What is known of a choice to which no answer came. */
export interface UnconfirmedWrite {
  /** What the server said before the user chose; nothing where that isn't known. */
  readonly confirmedValue: unknown;
  /** All that it may have heard since. */
  readonly unconfirmedValues: readonly unknown[];
}

/** How the server is asked what holds now, where there are more than two states. Nothing when it refuses to tell. */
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
 * What the user has chosen on another phone before this one was heard, if anything: that counts, unless this choice
 * protects him more.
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

/** The same for each field of a profile by itself; whether there is a face is said of the avatar. */
export function remotelyChangedFields(
  profile: ProfileChanges,
  changes: ProfileChanges,
  unconfirmed: UnconfirmedWrite,
): ProfileChanges {
  const [remote, local, confirmedValue] = [
    unsigned(profile),
    unsigned(changes),
    unsigned(unconfirmed.confirmedValue),
  ];
  const unconfirmedValues = unconfirmed.unconfirmedValues.map(unsigned);
  const isFieldChangedRemotely = (field: string) =>
    field in local &&
    field in confirmedValue &&
    isChangedRemotely({ [field]: remote[field] }, local, { confirmedValue, unconfirmedValues });
  const others = Object.entries(profile).filter(([field]) =>
    isFieldChangedRemotely(field === 'isFace' ? 'avatar' : field),
  );
  return Object.fromEntries(others);
}

/** A profile whose pictures can be compared. */
function unsigned(profile: unknown): Record<string, unknown> {
  const entries = Object.entries(Object(profile)).map(([field, said]) => {
    const isPicture = field === 'avatar' || field === 'backgroundImage';
    return [field, isPicture ? photoKey(said as string) : said];
  });
  return Object.fromEntries(entries);
}

/** Whether the server says what it can't have from this phone. */
function isChangedRemotely(
  remote: unknown,
  value: unknown,
  { confirmedValue, unconfirmedValues }: UnconfirmedWrite,
): boolean {
  // A choice may say more than that.
  const isPartOf = (state: unknown) =>
    state === remote || compareStructural({ ...(state as object), ...(remote as object) }, state);
  return confirmedValue !== undefined && ![confirmedValue, ...unconfirmedValues, value].some(isPartOf);
}
