import type { StoredKey } from '../stores/storedKeys';
import { isUnsentKey } from '../stores/unsentKeys';

/**
 * Stored values that belong to the phone and survive a logout: its settings, teen mode, and the avatar and
 * name on the login page. All other values are private to the account and are removed.
 */
export const deviceKeys = new Set<string>([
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
 * Returns a predicate for the stored values that survive a user's logout. Unsent data always survives. If the
 * session has expired, the user's browsing history and search filters survive as well, until another account
 * logs out.
 */
export const survivesLogout =
  (userId: number, hasExpired = false) =>
  (key: string) =>
    isUnsentKey(key) ||
    unstoredMessagesKey.test(key) ||
    (hasExpired && key.startsWith(`${userId}_`) && historyKeys.test(key));

/** After an account has been deleted, only unsent data of other accounts survives. */
export const survivesAccountDeletion =
  ({ userId, imUid }: { userId: number; imUid: string }) =>
  (key: string) =>
    (isUnsentKey(key) && !key.startsWith(`${userId}_`)) ||
    (unstoredMessagesKey.test(key) && !key.startsWith(`${imUid}_`));

/** Matches the keys of unsent messages, which start with the IM uid instead of the user id. */
const unstoredMessagesKey = /_unstored_messages$/;
const historyKeys = /^\d+_(history_(user|post|club)|filter_items|city_region)$/;
