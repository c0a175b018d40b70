/*
 * Holds whether an employee has taken over a chat, as observable state from which the button's
 * label follows. `load` fetches the state, and `toggle` reverses it after a confirmation.
 */
import { makeAutoObservable, runInAction } from 'mobx';
import { System } from '@/api/client/system';
import { t } from '@/app/texts/texts';
import { showConfirmDialog } from '@/ui_kit/dialogs/showConfirmDialog';

/** Lets an employee answer a user instead of the bot. Only shown to the support account. */
export class TakeOver {
  /**
   * Undefined until `load` has finished. `action` and `toggle` treat that like off.
   */
  isOn?: boolean = undefined;

  constructor(private readonly channelId: string) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  get action(): string {
    return this.isOn ? '恢复自动' : '人工接管';
  }

  async load(): Promise<void> {
    this.show(await System.getGroupChatIsTakenOver(this.channelId));
  }

  async toggle(): Promise<void> {
    const before = this.isOn;
    const title = before ? '确认恢复自动问答' : '确认人工接管';
    if (!(await showConfirmDialog({ title, confirmText: t('confirm') }))) return;
    // Shown before the server answers. If the server declines, the earlier value returns, even if
    // it was undefined.
    this.show(!before);
    const isDone = await System.setGroupChatIsTakenOver(this.channelId, !before);
    if (!isDone) this.show(before);
  }

  private show(isOn: boolean | undefined): void {
    runInAction(() => {
      this.isOn = isOn;
    });
  }
}
