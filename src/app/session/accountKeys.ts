import type { StoredKey } from '../stores/storedKeys';

/**
 * What a logout removes, so that nothing of the account serves the next one. Keys that begin with the user's id
 * may stay: they only ever serve that user. Settings of the phone stay too, among them the teen mode, which a
 * logout must not end.
 */
export const accountKeys = [
  'token',
  'password',
  'first_register',
  'my_mbti',
  'save_data_time',
  'contact_list_last_update',
  'new_post_assets_ids',
  'oss_expiration',
  'oss_key_id',
  'oss_key_secret',
  'oss_security_token',
] as const satisfies readonly StoredKey[];
