import { PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { Mutation, MutationName, Subject, Value } from './mutations';

/**
 * The conditions under which a change protects the user, for example by making a post private. `remoteValue`
 * is the value that another device has set in the meantime.
 */
const safetyRules: {
  [Name in MutationName]?: (value: Value<Name>, subject: Subject<Name>, remoteValue?: Value<Name>) => boolean;
} = {
  block: ({ isBlocking }) => isBlocking,
  clearing: () => true,
  deletion: () => true,
  postDeletion: () => true,
  commentDeletion: () => true,
  messageDeletion: () => true,
  recall: () => true,
  // The higher the number, the fewer people can see the post.
  visible: (visible, _, remoteValue = PostVisible.PUBLIC) => visible > remoteValue,
  albumPhoto: (url) => url === '',
  albumAccess: (isAllowed) => !isAllowed,
  pinPlace: ({ latitude }) => latitude === 0,
  pinPower: (isOn) => !isOn,
  privacy: (isOn) => isOn,
  // Settings such as `hiddenMap` protect the user when they are on, and `openPrivateAlbum` when it is off.
  setting: (isOn, name) => (isOn ? /^(hidden|prevent)/i : /^open/).test(name),
};

/**
 * Whether a change protects the user. Such a change is sent without a delay, never expires, and overrides a
 * value from another device, unless that value protects the user more.
 */
export function isSafetyCritical({ name, subject, value }: Mutation, remoteValue?: unknown): boolean {
  const protectsUser = safetyRules[name] as SafetyRule | undefined;
  return protectsUser?.(value, subject, remoteValue) ?? false;
}

type SafetyRule = (value: unknown, subject: unknown, remoteValue?: unknown) => boolean;
