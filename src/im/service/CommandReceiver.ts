import { ImMessage } from '@/api/client/im';
import { retryUntilAnswered } from '@/api/client/untilReachable';
import { type CmdMessage, CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { t } from '@/app/texts/texts';
import { ConnectionStatus } from '@/im/client/connection/ConnectionStatus';
import type { CmdRecord } from '@/im/client/messages/commands';
import { type JsonMap, readStringFromJson } from '@/im/contents/json';
import { purchasesOf } from '@/paid/Purchases';
import { type CommandContext, commands } from './commands';

/** In place of a version: the phone knows all that happened, and the server has sent no command yet. */
const UP_TO_DATE = -1;

/** Obeys the server: at once while connected, and what it kept for the account when it says so. */
export class CommandReceiver {
  /** One fetch at a time: two would race, and do everything twice. */
  private fetches: Promise<void> = Promise.resolve();

  constructor(private readonly context: CommandContext) {}

  listen(): void {
    const { im, services } = this.context;
    im.events.command.add('sys_im', (command) => void this.onSyncCmdOnline(command));
    im.connection.statusChanged.add('sys_im', (status) => {
      if (status === ConnectionStatus.synced) this.onSynced().catch(services.reportError);
    });
  }

  /** The phone has learnt what happened before it had the account: what comes from now on is news. */
  private async onSynced(): Promise<void> {
    const { store, currentUser } = this.context.services;
    const key = currentUser.userKey('_sync_cmd_version');
    if (store.getInt(key) === 0) await store.setInt(key, UP_TO_DATE);
  }

  private async onSyncCmdOnline({ cmd, param, newestRow }: CmdRecord): Promise<void> {
    if (cmd === 'SyncCmd') {
      this.fetches = this.fetches.then(() => this.fetchMissed()).catch(this.context.services.reportError);
    } else if (cmd === 'Block') {
      const message = t('accountBannedFor', { x: readStringFromJson(param, 'reason') || t('termsViolated') });
      await this.context.services.currentUser.logout({ message });
    } else {
      await this.execute(cmd, param, newestRow);
    }
  }

  /** Until there is nothing new. */
  private async fetchMissed(): Promise<void> {
    const { services } = this.context;
    const { store, currentUser } = services;
    const { signal } = currentUser.session;
    const key = currentUser.userKey('_sync_cmd_version');
    // A new phone asks how things are: what led there is old, and was told on the last one.
    const isNewHere = store.getInt(key) === 0;
    let known: number;
    do {
      known = store.getInt(key);
      const reply = await this.retryUntilAnswered(() => ImMessage.syncCmd(Math.max(known, 0)));
      if (signal.aborted) return;
      const list = reply?.list ?? [];
      if (!isNewHere) await this.executeMissed(list, (version) => store.setInt(key, version));
      else if (list.length > 0) await store.setInt(key, list.at(-1)!.version);
    } while (!signal.aborted && store.getInt(key) > known);
    // Some may have come since it asked, while it was still on its way here.
    if (isNewHere)
      await Promise.all([currentUser.refreshCurrentUserIfSet(), purchasesOf(services).refresh()]);
  }

  /** In the server's order. The next start goes on behind the last one obeyed. */
  private async executeMissed(
    list: readonly CmdMessage[],
    saveVersion: (version: number) => unknown,
  ): Promise<void> {
    const { services, im } = this.context;
    const { signal } = services.currentUser.session;
    // Hundreds may have followed overnight: asked for one by one, they would hold up a recall for a minute.
    await im.users.load(list.map(({ param }) => readStringFromJson(param ?? {}, 'imUid')));
    for (const { cmd, param, version } of list) {
      if (signal.aborted) return;
      await this.execute(CmdType[cmd], param ?? {});
      await saveVersion(version);
    }
  }

  /** One that fails holds up no other. */
  private async execute(cmd: string, param: JsonMap, newestRow?: number): Promise<void> {
    if (!Object.hasOwn(commands, cmd)) return;
    const context = { ...this.context, newestRow };
    const effect = async () => commands[cmd as keyof typeof commands](context, param);
    await this.retryUntilAnswered(effect).catch(context.services.reportError);
  }

  /** Without an answer it is tried again, as long as the account is here: what was taken back has to go. */
  private retryUntilAnswered<Reply>(call: () => Promise<Reply>): Promise<Reply | undefined> {
    const { signal } = this.context.services.currentUser.session;
    return retryUntilAnswered(call, () => !signal.aborted);
  }
}
