import { makeAutoObservable, runInAction } from 'mobx';
import { keptReply } from '@/api/client/callApi';
import { User } from '@/api/client/user';
import type { UserContactItemWithIcon } from '@/api/schema/gen/user/v1/user_pb';
import type { PageController } from '@/app/navigation/Layer';
import type { Services } from '@/app/services';
import { ButtonWork } from '@/ui_kit/feedback/ButtonWork';

/** Where else the user can be reached: every kind that there is, most without a value. */
export class Contacts implements PageController {
  /** Nothing until the phone or the server has told. */
  items?: readonly UserContactItemWithIcon[] = undefined;
  hasFailed = false;
  private latest?: object;
  private readonly work: ButtonWork;

  constructor({ reportError }: Pick<Services, 'reportError'>) {
    this.work = new ButtonWork(reportError);
    makeAutoObservable(this, {}, { autoBind: true, deep: false });
  }

  async ready(): Promise<void> {
    const loaded = this.load();
    const kept = await keptReply(User.getUserContact);
    runInAction(() => {
      if (kept) this.items ??= kept.contacts;
    });
    await loaded;
  }

  async load(): Promise<void> {
    this.hasFailed = false;
    const asked = User.getUserContact();
    this.latest = asked;
    const reply = await asked;
    // An older answer doesn't know what was saved since.
    if (this.latest !== asked) return;
    runInAction(() => {
      if (reply) this.items = reply.contacts;
      this.hasFailed = !reply;
    });
  }

  /** An empty value takes it off the list of what can be sent. False when the server refuses. */
  async save({ type }: UserContactItemWithIcon, value: string): Promise<boolean> {
    if (!(await this.work.run(() => User.updateUserContact({ type, value })))) return false;
    runInAction(() => {
      this.items = this.items?.map((item) => (item.type === type ? { ...item, value } : item));
    });
    // What the phone keeps for the next time has the old value.
    void this.load();
    return true;
  }
}
