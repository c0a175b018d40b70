/**
 * All tabs are closed in teen mode, and with them whatever lies behind them: people, payments, chats. What remains is
 * the first tab, which says so, the login, and the settings, where the mode ends.
 */
export const isOpenToTeenagers = (route: string): boolean =>
  /^\/(login_|me_setting_|other_(main|splash|common_website)$|$)/.test(route);
