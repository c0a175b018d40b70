import type { StoredKey } from '../stores/storedKeys';
import { isUnsentKey } from '../stores/unsentKeys';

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
  'leaving_user',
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
 * the phone's own values and unsent data of all accounts. If the session has expired, the user's browsing
 * history and search filters survive as well, until another account logs out.
 */
export const survivesLogout =
  (userId: number, hasExpired = false) =>
  (key: string) =>
    deviceKeys.has(key) ||
    isUnsentKey(key) ||
    unstoredMessagesKey.test(key) ||
    (hasExpired && key.startsWith(`${userId}_`) && historyKeys.test(key));

/** Like `survivesLogout`, but after an account has been deleted, its unsent data doesn't survive. */
export const survivesAccountDeletion =
  ({ userId, imUid }: { userId: number; imUid: string }) =>
  (key: string) =>
    deviceKeys.has(key) ||
    (isUnsentKey(key) && !key.startsWith(`${userId}_`)) ||
    (unstoredMessagesKey.test(key) && !key.startsWith(`${imUid}_`));

/** Matches the keys of unsent messages, which start with the IM uid instead of the user id. */
const unstoredMessagesKey = /_unstored_messages$/;
const historyKeys = /^\d+_(history_(user|post|club)|filter_items|city_region)$/;
