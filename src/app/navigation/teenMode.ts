/**
 * In teen mode only the login and the settings open. The account's security pages stay locked: with them a
 * child could delete the parent's account, or move it to another phone number, and then turn teen mode off.
 */
export const isOpenToTeenagers = (route: string): boolean =>
  !securityPages.test(route) && /^\/(login_|me_setting_|other_(main|splash|common_website)$|$)/.test(route);

const securityPages = /^\/me_setting_(account|delete|password|phone)$/;
