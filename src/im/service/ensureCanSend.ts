import type { Services } from '@/app/services';
import { showBanNotice } from '@/ui_kit/dialogs/showBanNotice';
import { imOf } from './imOf';

/**
 * Asks whoever is on another phone first to come back here, and tells somebody who was banned from chats
 * until when.
 */
export async function ensureCanSend(services: Services): Promise<boolean> {
  if (!(await imOf(services).askToReclaimSession())) return false;
  const ban = await services.bans.checkImBan();
  if (ban.isBan) void showBanNotice(ban);
  return !ban.isBan;
}
