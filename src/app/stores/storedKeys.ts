import type { UnsentKey } from './unsentKeys';

/**
 * The keys of `KeyValueStore` and the types of their values. The
 * keys are stored on phones, so even misspelled ones can't change.
 */
interface StoredKeys {
  /** Whether the user has accepted the privacy policy. */
  first_open: 'bool';
  /** When the user accepted the privacy policy, as a Unix time in milliseconds. */
  download_time: 'int';

  token: 'string';
  /** A `UserStatus`: which step of the registration the user must complete next. */
  user_status: 'int';
  phone: 'string';
  /** Encrypted with the server's key, which is stored as `rsa_key`. */
  password: 'string';
  rsa_key: 'string';
  /** When the user may request the next SMS code, as a Unix time in milliseconds. */
  sms_code_expire_time: 'int';
  /** Whether the last SMS code came from the server and not from the SMS SDK. */
  sms_code_from_back_end: 'bool';
  /** True after a registration on this phone, until the server has received the user's first position. */
  first_register: 'bool';
  /** The avatar and name of the user who logged out last. The login page shows them. */
  user_avatar: 'string';
  user_nickname: 'string';
  /** Tokens of sessions that have ended on this phone, but not yet on the server. */
  ended_tokens: 'stringList';
  /**
   * The session that is being ended, as JSON (see `EndedSession`). If the app is closed during the logout, it
   * completes the logout at its next start.
   */
  unfinished_logout: 'string';

  /** "1" is light, "2" is dark. With any other value, the app follows the phone. */
  theme_code: 'string';
  /** Missing while the app follows the phone's language. */
  language_code: 'string';
  chat_font_size: 'double';
  teenage_mode: 'bool';
  /** The hash of the PIN that turns teen mode off. */
  go_teenage_pwd: 'string';
  /** The id of the user who has turned teen mode on. */
  teenage_user: 'int';
  /** The number of wrong PINs in a row. */
  teenage_wrong_pins: 'int';
  /** Until this Unix time in milliseconds, no PIN is accepted. */
  teenage_pause_end: 'int';

  app_version: 'string';
  /** The new version that the user has declined to install. */
  latest_version: 'string';
  device_guid: 'string';
  device_os: 'string';
  device_os_version: 'string';
  device_manufacturer: 'string';
  device_model: 'string';
  /** The phone's memory in GB, rounded to 2, 4, 6 or 8. It limits how many people the map shows. */
  device_memory_level: 'double';

  location_latitude: 'double';
  location_longtitude: 'double';
  /** The name of the city where the user was last. */
  location_city: 'string';
  /** When the phone was last located, as a Unix time in seconds. */
  location_time: 'int';
  /** When the app last reported that the user is online, as "yyyy-MM-dd HH:mm:ss". */
  save_data_time: 'string';

  /** Whether the user has seen the notice that explains why the app needs this permission. */
  permission_album: 'bool';
  permission_audio: 'bool';
  permission_camera_photo: 'bool';
  permission_camera_video: 'bool';
  permission_location: 'bool';
  permission_storage: 'bool';

  /** Whether the user has dismissed the guide that explains this part of the app. */
  is_show_guid_map: 'bool';
  is_show_guid_near: 'bool';
  is_show_guid_city: 'bool';
  is_show_guid_feed: 'bool';
  is_show_guid_create: 'bool';

  /** Whether the home map has already shown the user's position. */
  alreay_show_map: 'bool';
  /** When the user hid the button for placing pins, as a Unix time in milliseconds. */
  hide_shadow_button_time: 'int';
  /** Whether the home map hides places. */
  is_hidden_club: 'bool';
  /** Whether the home map hides people. */
  is_hidden_user: 'bool';
  /** The user's own personality type, an `Mbti`. */
  my_mbti: 'int';

  /** The layout of the public feeds: true is a list, false is tiles in two columns. */
  community_list_style: 'bool';
  /** The layout of a region's feed, the other way round: true is tiles, false is a list. */
  near_feed_grid_style: 'bool';
  /** Drafts, pending changes and other unsent data, as JSON. */
  [unsent: UnsentKey]: 'string';
  /** The latest reports that this account has sent, each as JSON. */
  [reported: `${number}_report_${'post' | 'comment' | 'user'}_list`]: 'stringList';
  [likedUsers: `post_like_list_${number}`]: 'stringList';

  /** The user's changes that the server has confirmed recently, as JSON. */
  [confirmedMutations: `${number}_answered_choices`]: 'string';
  /** Posts that the server hides from this user, as JSON. */
  [withheldPosts: `${number}_withheld_posts`]: 'string';
  /** The temporary credentials for uploading files. */
  oss_expiration: 'string';
  oss_key_id: 'string';
  oss_key_secret: 'string';
  oss_security_token: 'string';

  contact_list_last_update: 'int';
  [safetyTipShown: `safety_tip_showed_${string}`]: 'bool';
  /** Maps each photo in the private album to its original on this phone. */
  [albumOrigins: `${number}_album_origins`]: 'stringList';
  [lastAlbumRequest: `${number}_album_request_date_${number}`]: 'string';

  /** Identifies this phone. The id that the IM server receives is derived from this value and the account. */
  im_phone: 'string';
  /**
   * Copies of messages that aren't in the IM user's database yet, in case the app is closed before they are
   * written.
   */
  [imUnstored: `${string}_unstored_messages`]: 'string';
  /** The schema version of an IM user's database. */
  [imSchema: `sv_max_sql_version_${string}`]: 'string';
  /** The version of the last IM command that was executed. */
  [imCommand: `${number}_sync_cmd_version`]: 'int';
  [imAddress: `${number}_im_tcp_addr`]: 'string';
  [imToken: `${number}_im_token`]: 'string';
  [sparkBalance: `${number}_spark_balance`]: 'double';
  [unreadVisitors: `${number}_unread_visit_num`]: 'int';
  [blockedUsers: `${number}_my_block_list_count`]: 'int';
  [blockedImUids: `${number}_blocked_im_uids`]: 'stringList';
  /** How many of the user's chat pictures have passed the content check. */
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

/** The keys whose values have this type. */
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

/** Whether the value must be stored in encrypted form. */
export const isProtected = (key: string) =>
  (protectedKeys as readonly string[]).includes(key) || /^\d+_im_token$/.test(key);
