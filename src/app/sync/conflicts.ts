/**
 * Resolves conflicts between the user's devices. For example, this phone makes a post private, but gets no
 * answer, and meanwhile the user changes the post on another device. Before this phone sends its change again,
 * it checks which of the two changes must win.
 */
import { compareStructural } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import { ImChannel } from '@/api/client/im';
import { Product } from '@/api/client/product';
import { isSafetyCritical } from './isSafetyCritical';
import type { Mutation, MutationName, Subject, Value } from './mutations';

/** The state of a value after the phone has sent a change and got no answer. */
export interface UnconfirmedWrite {
  /** The server's value before the change, undefined if it isn't known. */
  readonly confirmedValue: unknown;
  /** All values that the server may have received since then. */
  readonly unconfirmedValues: readonly unknown[];
}

/**
 * For each kind of mutation, fetches the server's current value. Resolves with undefined if the server
 * refuses. Values that are only on or off, such as likes, aren't listed, because they can't conflict.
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
    const info = await ImChannel.getInfo(imUid, { unanswered: 'throw' });
    return info && { alias: info.remark };
  },
  pinPlace: async (number) => {
    const pins = await Product.getShadowList({ unanswered: 'throw' });
    const pin = pins?.list.find(({ shadowNumber }) => shadowNumber === number);
    return pin && { latitude: pin.latitude, longitude: pin.longitude };
  },
};

type FetchRemoteValue = (subject: unknown, value: unknown) => Promise<unknown>;

const ownPost = (postId: number) => FeedPost.getDetail(postId, { silent: true, unanswered: 'throw' });

/**
 * Returns the value that another device has set since this phone sent its change. Returns undefined if there
 * is none, or if this phone's change protects the user more, for example by making a post private.
 */
export async function findConflict(mutation: Mutation, unconfirmed: UnconfirmedWrite): Promise<unknown> {
  const { name, subject, value } = mutation;
  const fetchValue = fetchRemoteValue[name] as FetchRemoteValue | undefined;
  const remote = await fetchValue?.(subject, value);
  if (remote === undefined || !isChangedRemotely(remote, value, unconfirmed)) return undefined;
  return isSafetyCritical(mutation, remote) ? undefined : remote;
}

/**
 * Whether the server's value comes from another device: it is neither the last known value nor one that this
 * phone has sent.
 */
function isChangedRemotely(
  remote: unknown,
  value: unknown,
  { confirmedValue, unconfirmedValues }: UnconfirmedWrite,
): boolean {
  if (confirmedValue === undefined) return false;
  // Objects on this phone can have more fields than the server's value, so compare only the server's fields.
  const containsRemote = (known: unknown) =>
    known === remote || compareStructural({ ...(known as object), ...(remote as object) }, known);
  return ![confirmedValue, ...unconfirmedValues, value].some(containsRemote);
}
