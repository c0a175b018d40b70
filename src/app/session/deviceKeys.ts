import type { StoredKey } from '../stores/storedKeys';
import { isUnsentKey } from '../stores/unsentKeys';

/**
 * What a logout leaves on the phone: its own settings, among them the teen mode, and the face and name that greet
 * whoever returns. All else tells of somebody's life here, with whom he chats and what he wrote, and goes.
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
 * Besides what was begun, where this user was lately and whom he looks for stays until another account has come and gone,
 * but only if his session has ended by itself: whoever logs out leaves no trace of it.
 */
export const survivesLogout =
  (userId: number, hasEndedByItself = false) =>
  (key: string) =>
    isUnsentKey(key) || (hasEndedByItself && key.startsWith(`${userId}_`) && traces.test(key));

/** What stays when this user has no account any more. */
export const survivesAccountDeletion = (userId: number) => (key: string) =>
  isUnsentKey(key) && !key.startsWith(`${userId}_`);

const traces = /^\d+_(history_(user|post|club)|filter_items|city_region)$/;
