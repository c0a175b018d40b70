import { compareStructural } from 'mobx';
import { FeedPost } from '@/api/client/feed';
import { ImChannel } from '@/api/client/im';
import { Product } from '@/api/client/product';
import type { ChoiceName, ProfileChanges, Subject, Value } from './mutations';
import { nameOfPhoto } from './nameOfPhoto';
import { protects } from './protects';

/** What is known of a choice to which no answer came. */
export interface Doubt {
  /** What the server said before the user chose; nothing where that isn't known. */
  readonly before: unknown;
  /** All that it may have heard since. */
  readonly told: readonly unknown[];
}

/** How the server is asked what holds now, where there are more than two states. Nothing when it refuses to tell. */
const states: {
  readonly [Name in ChoiceName]?: (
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
export async function chosenElsewhere(
  { name, subject, value }: { name: ChoiceName; subject: unknown; value: unknown },
  doubt: Doubt,
): Promise<unknown> {
  const now = await states[name]?.(subject as never, value as never);
  const counts = now !== undefined && isOthers(now, value, doubt) && !protects(name, value, subject, now);
  return counts ? now : undefined;
}

/** The same for each field of a profile by itself; whether there is a face is said of the avatar. */
export function othersFields(profile: ProfileChanges, changes: ProfileChanges, doubt: Doubt): ProfileChanges {
  const [now, chosen, before] = [unsigned(profile), unsigned(changes), unsigned(doubt.before)];
  const told = doubt.told.map(unsigned);
  const isChangedElsewhere = (field: string) =>
    field in chosen && field in before && isOthers({ [field]: now[field] }, chosen, { before, told });
  const others = Object.entries(profile).filter(([field]) =>
    isChangedElsewhere(field === 'isFace' ? 'avatar' : field),
  );
  return Object.fromEntries(others);
}

/** A profile whose pictures can be compared. */
function unsigned(profile: unknown): Record<string, unknown> {
  const entries = Object.entries(Object(profile)).map(([field, said]) => {
    const isPicture = field === 'avatar' || field === 'backgroundImage';
    return [field, isPicture ? nameOfPhoto(said as string) : said];
  });
  return Object.fromEntries(entries);
}

/** Whether the server says what it can't have from this phone. */
function isOthers(now: unknown, value: unknown, { before, told }: Doubt): boolean {
  // A choice may say more than that.
  const isSaidBy = (state: unknown) =>
    state === now || compareStructural({ ...(state as object), ...(now as object) }, state);
  return before !== undefined && ![before, ...told, value].some(isSaidBy);
}
