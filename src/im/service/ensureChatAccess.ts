import type { Services } from '@/app/services';
import { showBanNotice } from '@/ui_kit/dialogs/showBanNotice';
import { imOf } from './imOf';

/**
 * Returns whether the user can send messages. If another device uses the account, offers to take the account
 * back. If the user is banned from chats, shows when the ban ends.
 */
export async function ensureChatAccess(services: Services): Promise<boolean> {
  if (!(await imOf(services).offerToReclaimSession())) return false;
  const ban = await services.bans.checkImBan();
  if (ban.isBan) void showBanNotice(ban);
  return !ban.isBan;
}
