import type { KeyValueStore } from '../stores/KeyValueStore';

export const isTeenModeOn = (store: KeyValueStore): boolean => store.getBool('teenage_mode');

/**
 * In teen mode, only the root screen's first tab, the login, the settings and web pages can be opened. The
 * account's security pages stay locked. There, a child could delete the parent's account or change its phone
 * number, and then turn off teen mode.
 */
export const isOpenToTeenagers = (route: string): boolean =>
  !securityPages.test(route) && /^\/(login_|me_setting_|other_(main|splash|common_website)$|$)/.test(route);

const securityPages = /^\/me_setting_(account|delete|password|phone)$/;
