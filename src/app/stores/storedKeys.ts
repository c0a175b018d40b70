import type { UnsentKey } from './unsentKeys';

/**
 * Every small value that outlives the app, by its key, with the type it holds. The spelling of a key is a stored
 * format: it stays, however odd.
 */
interface StoredKeys {
  /** The privacy consent was accepted, and when (ms since 1970). */
  first_open: 'bool';
  download_time: 'int';

  token: 'string';
  user_status: 'int';
  phone: 'string';
  /** As encrypted with the server's key. */
  password: 'string';
  rsa_key: 'string';
  sms_code_expire_time: 'int';
  sms_code_from_back_end: 'bool';
  /** The account was registered on this phone and its first steps are still to come. */
  first_register: 'bool';
  /** The last account that logged out. */
  user_avatar: 'string';
  user_nickname: 'string';
  /** Tokens of sessions that were left without the server's knowledge. */
  ended_tokens: 'stringList';
  /** Who is logging out: the app may be closed meanwhile. */
  leaving_user: 'int';

  /** "1" light, "2" dark, anything else follows the phone. */
  theme_code: 'string';
  /** Missing: the phone's language. */
  language_code: 'string';
  chat_font_size: 'double';
  teenage_mode: 'bool';
  go_teenage_pwd: 'string';
  /** Who turned teen mode on. */
  teenage_user: 'int';
  /** How many wrong PINs there were since, and until when (ms since 1970) no other is looked at. */
  teenage_wrong_pins: 'int';
  teenage_pause_end: 'int';

  app_version: 'string';
  /** The version that the user declined. */
  latest_version: 'string';
  device_guid: 'string';
  device_os: 'string';
  device_os_version: 'string';
  device_manufacturer: 'string';
  device_model: 'string';
  /** 2, 4, 6 or 8. */
  device_memory_level: 'double';

  location_latitude: 'double';
  location_longtitude: 'double';
  location_city: 'string';
  /** Seconds since 1970. */
  location_time: 'int';
  /** The last online report, "yyyy-MM-dd HH:mm:ss". */
  save_data_time: 'string';

  /** The notice that explains a permission was shown. */
  permission_album: 'bool';
  permission_audio: 'bool';
  permission_camera_photo: 'bool';
  permission_camera_video: 'bool';
  permission_location: 'bool';
  permission_storage: 'bool';

  /** The guide was dismissed. */
  is_show_guid_map: 'bool';
  is_show_guid_near: 'bool';
  is_show_guid_city: 'bool';
  is_show_guid_feed: 'bool';
  is_show_guid_create: 'bool';

  alreay_show_map: 'bool';
  hide_shadow_button_time: 'int';
  is_hidden_club: 'bool';
  is_hidden_user: 'bool';
  my_mbti: 'int';

  /** True: a list in place of the waterfall. */
  community_list_style: 'bool';
  near_feed_grid_style: 'bool';
  /** What somebody has begun: JSON. */
  [unsent: UnsentKey]: 'string';
  /** What this account has complained of lately, and how. */
  [reported: `${number}_report_${'post' | 'comment' | 'user'}_list`]: 'stringList';
  [likedUsers: `post_like_list_${number}`]: 'stringList';

  /** What the server has heard lately: JSON. */
  [confirmedMutations: `${number}_answered_choices`]: 'string';
  /** The posts that the server keeps from this user: JSON. */
  [withheldPosts: `${number}_withheld_posts`]: 'string';
  oss_expiration: 'string';
  oss_key_id: 'string';
  oss_key_secret: 'string';
  oss_security_token: 'string';

  contact_list_last_update: 'int';
  [safetyTipShown: `safety_tip_showed_${string}`]: 'bool';
  /** Which of the phone's photos are in the private album, by their names there. */
  [albumOrigins: `${number}_album_origins`]: 'stringList';
  [lastAlbumRequest: `${number}_album_request_date_${number}`]: 'string';

  /** From which the ids follow by which the IM server knows this phone, for each account another. */
  im_phone: 'string';
  /** For each IM user: messages that the database is just storing, and its form. */
  [imUnstored: `${string}_unstored_messages`]: 'string';
  [imSchema: `sv_max_sql_version_${string}`]: 'string';
  /** The last command that was obeyed. */
  [imCommand: `${number}_sync_cmd_version`]: 'int';
  [imAddress: `${number}_im_tcp_addr`]: 'string';
  [imToken: `${number}_im_token`]: 'string';
  [sparkBalance: `${number}_spark_balance`]: 'double';
  [unreadVisitors: `${number}_unread_visit_num`]: 'int';
  [blockedUsers: `${number}_my_block_list_count`]: 'int';
  [imageAudits: `${number}_audit_image_times`]: 'int';
}

export interface StoredTypes {
  string: string;
  int: number;
  double: number;
  bool: boolean;
  stringList: string[];
}

export type StoredKey = keyof StoredKeys;

/** The keys that hold this type. */
export type KeyOf<Type extends keyof StoredTypes> = {
  [Key in StoredKey]: StoredKeys[Key] extends Type ? Key : never;
}[StoredKey];

const protectedKeys: readonly StoredKey[] = [
  'token',
  'ended_tokens',
  'password',
  'go_teenage_pwd',
  'oss_key_secret',
  'oss_security_token',
];

/** Whether whoever reads the phone's files must not learn the value. */
export const isProtected = (key: string) =>
  (protectedKeys as readonly string[]).includes(key) || /^\d+_im_token$/.test(key);
