import { makeAutoObservable } from 'mobx';
import type { BanInfoItem } from '@/api/schema/gen/user/v1/user_pb';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { type TextKey, t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showTipDialog } from '@/ui_kit/dialogs/showTipDialog';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';

export const leaveReasons = [
  'leaveReasonDuplicate',
  'leaveReasonPrivacy',
  'leaveReasonRelationship',
  'leaveReasonOtherApp',
  'leaveReasonOther',
] as const satisfies TextKey[];

/** The button to delete the account is disabled for this long, so that the user reads what will be lost. */
const SECONDS_TO_READ = 30;
const COUNTDOWN_INTERVAL_MS = 250;

/** Asks for the user's reason, shows what will be lost, and deletes the account. */
export class DeleteAccountController implements PageController {
  reason?: (typeof leaveReasons)[number] = undefined;
  otherReason = '';
  /** Whether the user has confirmed a reason and now sees what they will lose. */
  showsNotice = false;
  secondsLeft = SECONDS_TO_READ;
  private timer?: ReturnType<typeof setInterval>;
  private readonly action: BlockingAction;

  constructor(
    private readonly services: Pick<Services, 'currentUser' | 'bans' | 'reportError'>,
    readonly leave: () => void,
  ) {
    this.action = new BlockingAction(services.reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  close(): void {
    clearInterval(this.timer);
  }

  choose(reason: (typeof leaveReasons)[number]): void {
    this.reason = reason;
  }

  setOtherReason(text: string): void {
    this.otherReason = text;
  }

  showNotice(): void {
    if (!this.reason || this.showsNotice) return;
    this.showsNotice = true;
    const end = performance.now() + SECONDS_TO_READ * 1000;
    this.timer = setInterval(() => this.updateCountdown(end), COUNTDOWN_INTERVAL_MS);
  }

  /** Deletes the account after a last confirmation, unless the user is banned. */
  async delete(): Promise<void> {
    const { reason } = this;
    const { bans, currentUser } = this.services;
    if (!reason) return;
    const check = await this.action.run(async () => ({ ban: await bans.findActive() }));
    // The check failed, and the user has seen the error.
    if (!check) return;
    if (check.ban) return this.showBan(check.ban);
    const isSure = await showConfirmDialog({ title: t('tip'), content: t('deleteAccountSubmitQuestion') });
    if (!isSure) return;
    // The text field is hidden for the other reasons, but it may still contain text.
    const personalReason = reason === 'leaveReasonOther' ? this.otherReason : '';
    await this.action.run(() => currentUser.deleteAccount(t(reason), personalReason));
  }

  private async showBan({ reason, isPermanent, endTime }: BanInfoItem): Promise<void> {
    const until = isPermanent ? '' : t('beforeDate', { x: endTime });
    await showTipDialog(t('cannotDeleteAccountWhy', { x: reason || t('termsViolated'), y: until }), {
      title: t('cannotDeleteAccount'),
    });
    this.leave();
  }

  private updateCountdown(end: number): void {
    this.secondsLeft = Math.max(Math.ceil((end - performance.now()) / 1000), 0);
    if (this.secondsLeft === 0) clearInterval(this.timer);
  }
}
