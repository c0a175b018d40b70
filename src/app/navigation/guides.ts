import type { KeyOf } from '../stores/storedKeys';

/** The first-use guides of the root screen: the tab that shows each, and the stored key that says it was dismissed. */
export const guides = {
  map: { tab: 0, dismissedKey: 'is_show_guid_map' },
  near: { tab: 0, dismissedKey: 'is_show_guid_near' },
  city: { tab: 1, dismissedKey: 'is_show_guid_city' },
  feed: { tab: 2, dismissedKey: 'is_show_guid_feed' },
} as const satisfies Record<string, { tab: number; dismissedKey: KeyOf<'bool'> }>;

export type Guide = keyof typeof guides;
