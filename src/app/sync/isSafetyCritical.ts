import { PostVisible } from '@/api/schema/gen/feed/v1/feed_pb';
import type { MutationName, Subject, Value } from './mutations';

/**
 * Changes that protect the user. They are sent without a delay and never expire. They override a change from another
 * device only if they protect more than its value, `than`.
 */
const safetyRules: {
  [Name in MutationName]?: (value: Value<Name>, subject: Subject<Name>, than?: Value<Name>) => boolean;
} = {
  block: ({ isBlocking }) => isBlocking,
  clearing: () => true,
  deletion: () => true,
  postDeletion: () => true,
  commentDeletion: () => true,
  messageDeletion: () => true,
  recall: () => true,
  visible: (visible, _, than = PostVisible.PUBLIC) => visible > than,
  albumPhoto: (address) => address === '',
  albumAccess: (isAllowed) => !isAllowed,
  pinPlace: ({ latitude }) => latitude === 0,
  pinPower: (isOn) => !isOn,
  privacy: (isOn) => isOn,
  setting: (isOn, name) => (isOn ? /^(hidden|prevent)/i : /^open/).test(name),
};

export const isSafetyCritical = (
  name: MutationName,
  value: unknown,
  subject: unknown,
  than?: unknown,
): boolean => safetyRules[name]?.(value as never, subject as never, than as never) ?? false;
