import { User } from '@/api/client/user';
import type { UserContactItemWithIcon } from '@/api/schema/gen/user/v1/user_pb';
import { Answer } from '@/app/Answer';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { ButtonWork } from '@/ui_kit/feedback/ButtonWork';

/** Where else the user can be reached: every kind that there is, most without a value. */
export class Contacts implements PageController {
  readonly told = new Answer(User.getUserContact);
  private readonly work: ButtonWork;

  constructor({ reportError }: Pick<Services, 'reportError'>) {
    this.work = new ButtonWork(reportError);
  }

  async ready(): Promise<void> {
    await this.told.open();
  }

  get items(): readonly UserContactItemWithIcon[] | undefined {
    return this.told.reply?.contacts;
  }

  /** An empty value takes it off the list of what can be sent. False when the server refuses. */
  async save({ type }: UserContactItemWithIcon, value: string): Promise<boolean> {
    if (!(await this.work.run(() => User.updateUserContact({ type, value })))) return false;
    const { reply } = this.told;
    const changed = reply?.contacts.map((item) => (item.type === type ? { ...item, value } : item));
    if (reply && changed) this.told.change({ ...reply, contacts: changed });
    // What the phone keeps for the next time has the old value.
    void this.told.load();
    return true;
  }
}
