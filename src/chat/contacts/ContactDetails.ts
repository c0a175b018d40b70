import { User } from '@/api/client/user';
import type { UserContactItemWithIcon } from '@/api/schema/gen/user/v1/user_pb';
import { CachedQuery } from '@/app/CachedQuery';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { BlockingAction } from '@/ui_kit/feedback/BlockingAction';

/** The user's contact details in other apps, such as a WeChat id. */
export class ContactDetails implements PageController {
  readonly query = new CachedQuery(User.getUserContact);
  private readonly action: BlockingAction;

  constructor({ reportError }: Pick<Services, 'reportError'>) {
    this.action = new BlockingAction(reportError);
  }

  async ready(): Promise<void> {
    await this.query.open();
  }

  get items(): readonly UserContactItemWithIcon[] | undefined {
    return this.query.reply?.contacts;
  }

  /** An empty value removes the contact details. Resolves to false if the change wasn't saved. */
  async save({ type }: UserContactItemWithIcon, value: string): Promise<boolean> {
    if (!(await this.action.run(() => User.updateUserContact({ type, value })))) return false;
    const { reply } = this.query;
    const changed = reply?.contacts.map((item) => (item.type === type ? { ...item, value } : item));
    if (reply && changed) this.query.setReply({ ...reply, contacts: changed });
    // Replaces the cached reply, which still has the old value.
    void this.query.load();
    return true;
  }
}
