import type { KeyOf } from '../stores/storedKeys';

/** The first-use guides over the root screen: whose tab shows each, and where it is kept that it was dismissed. */
export const guides = {
  map: { tab: 0, seen: 'is_show_guid_map' },
  near: { tab: 0, seen: 'is_show_guid_near' },
  city: { tab: 1, seen: 'is_show_guid_city' },
  feed: { tab: 2, seen: 'is_show_guid_feed' },
} as const satisfies Record<string, { tab: number; seen: KeyOf<'bool'> }>;

export type Guide = keyof typeof guides;
