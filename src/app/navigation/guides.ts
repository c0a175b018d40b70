import type { KeyOf } from '../stores/storedKeys';
import type { TabName } from './TabName';

/**
 * The guides that explain the root screen's tabs to new users.
 * `dismissedKey` is stored once the user closes a guide.
 */
export const guides = {
  map: { tab: 'map', dismissedKey: 'is_show_guid_map' },
  near: { tab: 'map', dismissedKey: 'is_show_guid_near' },
  city: { tab: 'near', dismissedKey: 'is_show_guid_city' },
  feed: { tab: 'post', dismissedKey: 'is_show_guid_feed' },
} as const satisfies Record<string, { tab: TabName; dismissedKey: KeyOf<'bool'> }>;

export type Guide = keyof typeof guides;
