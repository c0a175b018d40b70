import type { StoredKey } from '../stores/storedKeys';
import { isUnsentKey } from '../stores/unsentKeys';
import type { EndedSession } from './LogoutSteps';

/**
 * Stored values that belong to the phone and not to an account: its settings, teen mode, and the avatar and
 * name on the login page.
 */
const deviceKeys = new Set<string>([
  'first_open',
  'download_time',
  'rsa_key',
  'user_avatar',
  'user_nickname',
  'unfinished_logout',
  'ended_tokens',
  'theme_code',
  'language_code',
  'chat_font_size',
  'teenage_mode',
  'go_teenage_pwd',
  'teenage_user',
  'teenage_wrong_pins',
  'teenage_pause_end',
  'app_version',
  'latest_version',
  'device_guid',
  'im_phone',
  'device_os',
  'device_os_version',
  'device_manufacturer',
  'device_model',
  'device_memory_level',
  'permission_album',
  'permission_audio',
  'permission_camera_photo',
  'permission_camera_video',
  'permission_location',
  'permission_storage',
  'is_show_guid_map',
  'is_show_guid_near',
  'is_show_guid_city',
  'is_show_guid_feed',
  'is_show_guid_create',
  'alreay_show_map',
  'community_list_style',
  'near_feed_grid_style',
] satisfies StoredKey[]);

/**
 * Returns a predicate for the keys, in the key-value store and in the cache, that survive a user's logout:
 * - the phone's own values
 * - the unsent data of all accounts, except for an account that was just deleted
 * - the user's browsing history and search filters, if the server has ended the session. The next logout of
 *   another account removes them.
 */
export const survivesLogout =
  ({ userId, imUid, reason }: EndedSession) =>
  (key: string): boolean => {
    if (deviceKeys.has(key)) return true;
    // The keys of unsent messages start with the IM uid instead of the user id.
    const isOwn = key.startsWith(`${userId}_`) || key.startsWith(`${imUid}_`);
    if (isUnsentKey(key) || key.endsWith('_unstored_messages')) return reason !== 'accountDeleted' || !isOwn;
    return reason === 'sessionEnded' && isOwn && historyKeys.test(key);
  };

const historyKeys = /^\d+_(history_(user|post|club)|filter_items|city_region)$/;
