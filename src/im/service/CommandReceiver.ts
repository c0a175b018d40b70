import { retryUntilAnswered } from '@/api/client/Backoff';
import { ImMessage } from '@/api/client/im';
import { type CmdMessage, CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { t } from '@/app/texts/texts';
import { ConnectionStatus } from '@/im/client/connection/ConnectionStatus';
import type { CmdRecord } from '@/im/client/messages/commands';
import { type JsonMap, readStringFromJson } from '@/im/contents/json';
import { purchasesOf } from '@/paid/Purchases';
import { type CommandContext, commands } from './commands';

/** Stored instead of a version if the phone has synced, but the server hasn't sent any commands yet. */
const UP_TO_DATE = -1;

/**
 * Executes commands from the server. Most commands arrive live. After the command `SyncCmd`, the phone
 * fetches those that were sent while it was offline.
 */
export class CommandReceiver {
  /** Fetches run one after the other. In parallel, they would execute the same commands twice. */
  private fetches: Promise<void> = Promise.resolve();

  constructor(private readonly context: CommandContext) {}

  listen(): void {
    const { im, services } = this.context;
    im.events.command.add('sys_im', (command) => void this.onSyncCmdOnline(command));
    im.connection.statusChanged.add('sys_im', (status) => {
      if (status === ConnectionStatus.synced) this.onSynced().catch(services.reportError);
    });
  }

  /** Marks a new phone as up to date, because its first sync includes the effects of all earlier commands. */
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

  /** Fetches and executes commands until there are no new ones. */
  private async fetchMissed(): Promise<void> {
    const { services } = this.context;
    const { store, currentUser } = services;
    const { signal } = currentUser.session;
    const key = currentUser.userKey('_sync_cmd_version');
    // A new phone loads the current state, so it skips commands that were executed on another device.
    const isNewPhone = store.getInt(key) === 0;
    const saveVersion = (version: number) => store.setInt(key, version);
    let hasMore = true;
    while (hasMore && !signal.aborted) {
      const known = store.getInt(key);
      const reply = await this.retryUntilAnswered(() => ImMessage.syncCmd(Math.max(known, 0)));
      if (signal.aborted) return;
      const list = reply?.list ?? [];
      if (!isNewPhone) await this.executeMissed(list, saveVersion);
      else if (list.length > 0) await saveVersion(list.at(-1)!.version);
      hasMore = store.getInt(key) > known;
    }
    // Some of the skipped commands may have arrived after the phone had loaded this data.
    if (isNewPhone)
      await Promise.all([currentUser.refreshCurrentUserIfSet(), purchasesOf(services).refresh()]);
  }

  /**
   * Executes fetched commands. Saves the version after each one, so that the next start continues with the
   * following command.
   */
  private async executeMissed(
    list: readonly CmdMessage[],
    saveVersion: (version: number) => unknown,
  ): Promise<void> {
    const { services, im } = this.context;
    const { signal } = services.currentUser.session;
    // Loads all new followers with one request, so that they don't delay the other commands.
    await im.users.load(list.map(({ param }) => readStringFromJson(param ?? {}, 'imUid')));
    for (const { cmd, param, version } of list) {
      if (signal.aborted) return;
      await this.execute(CmdType[cmd], param ?? {});
      await saveVersion(version);
    }
  }

  /** Executes a command. Errors are only reported, so that the following commands are executed, too. */
  private async execute(cmd: string, param: JsonMap, newestRow?: number): Promise<void> {
    if (!Object.hasOwn(commands, cmd)) return;
    const context = { ...this.context, newestRow };
    const effect = async () => commands[cmd as keyof typeof commands](context, param);
    await this.retryUntilAnswered(effect).catch(context.services.reportError);
  }

  /**
   * Repeats a call until the server answers or the user logs out, because commands such as recalls must not
   * be lost.
   */
  private retryUntilAnswered<Reply>(call: () => Promise<Reply>): Promise<Reply | undefined> {
    const { signal } = this.context.services.currentUser.session;
    return retryUntilAnswered(call, () => !signal.aborted);
  }
}
