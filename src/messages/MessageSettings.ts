import { makeAutoObservable } from 'mobx';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { imOf } from '@/im/service/imOf';
import { type AccountSwitches, switchesOf } from '@/settings/switches/AccountSwitches';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';
import { showFaceVerifyPopup } from '@/ui_kit/dialogs/showFaceVerifyPopup';
import { conversationsOf } from './conversations/ConversationList';

/** The settings for all conversations, in a panel of the Messages tab. */
export class MessageSettings {
  isPanelOpen = false;
  private readonly switches: AccountSwitches;

  constructor(private readonly services: Services) {
    this.switches = switchesOf(services);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  togglePanel(): void {
    this.isPanelOpen = !this.isPanelOpen;
  }

  /** Marks all messages and all visits to the user's profile as read. */
  async ignoreAllUnread(): Promise<void> {
    const question = { title: t('ignoreAllUnread'), content: t('ignoreAllUnreadQuestion') };
    if (!(await showConfirmDialog(question))) return;
    const im = imOf(this.services);
    im.visits.set(0);
    this.togglePanel();
    await im.markAllRead(conversationsOf(this.services).unread);
  }

  get acceptsOnlyVerified(): boolean | undefined {
    return this.switches.isOn('onlyAcceptVerifiedUserMsg');
  }

  setAcceptsOnlyVerified(isOn: boolean): void {
    const { isVerified } = this.services.currentUser.profile;
    // Only verified users can turn this setting on. All users can turn it off, because a new avatar can end
    // the verification.
    if (isVerified || !isOn) this.switches.turn('onlyAcceptVerifiedUserMsg', isOn);
    else void showFaceVerifyPopup(t('faceVerifyRequiredHint'));
  }

  get hidesReadReceipts(): boolean | undefined {
    return this.switches.isOn('disableReadReceiptForStranger');
  }

  setHidesReadReceipts(isOn: boolean): void {
    this.switches.turn('disableReadReceiptForStranger', isOn);
  }
}
