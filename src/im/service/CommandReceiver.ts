import { retryUntilAnswered } from '@/api/client/Backoff';
import { ImMessage } from '@/api/client/im';
import { type CmdMessage, CmdType } from '@/api/schema/gen/im/v1/im_pb';
import type { Services } from '@/app/services';
import { t } from '@/app/texts/texts';
import { ConnectionStatus } from '@/im/client/connection/ConnectionStatus';
import type { CmdRecord } from '@/im/client/messages/readCommand';
import { type JsonMap, readStringFromJson } from '@/im/contents/json';
import { purchasesOf } from '@/paid/Purchases';
import { type CommandContext, commands } from './commands';

/**
 * Executes commands from the server. Most commands arrive immediately. `SyncCmd` tells the phone to fetch the
 * commands that it missed while it was offline.
 */
export class CommandReceiver {
  /**
   * Missed commands are fetched by one call at a time. Parallel calls would execute the same commands twice.
   */
  private fetches: Promise<void> = Promise.resolve();

  constructor(private readonly context: CommandContext) {}

  listen(): void {
    const { im, services } = this.context;
    im.events.command.add('sys_im', (command) => void this.onSyncCmdOnline(command));
    im.connection.statusChanged.add('sys_im', (status) => {
      if (status === ConnectionStatus.synced) this.onSynced().catch(services.reportError);
    });
  }

  /** A new phone doesn't have to execute earlier commands, because the first sync includes their effects. */
  private async onSynced(): Promise<void> {
    const progress = new CommandProgress(this.context.services);
    if (progress.isNewPhone) await progress.markUpToDate();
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
    const { currentUser } = services;
    const { signal } = currentUser.session;
    const progress = new CommandProgress(services);
    // A new phone loads the current state, so it skips commands that were executed on another device.
    const { isNewPhone } = progress;
    while (!signal.aborted) {
      const missed = await this.fetchAfter(progress);
      if (signal.aborted || missed.length === 0) break;
      if (isNewPhone) await progress.save(missed.at(-1)!);
      else await this.executeMissed(missed, progress);
    }
    // Load this data again, because one of the skipped commands may have changed it since the phone loaded
    // it.
    if (isNewPhone && !signal.aborted)
      await Promise.all([currentUser.refreshCurrentUserIfSet(), purchasesOf(services).refresh()]);
  }

  private async fetchAfter({ version }: CommandProgress): Promise<readonly CmdMessage[]> {
    const reply = await this.retryUntilAnswered(() => ImMessage.syncCmd(version));
    return reply?.list.filter((command) => command.version > version) ?? [];
  }

  /**
   * Executes the commands that the phone has missed. Saves the progress after each command, so that the app
   * can continue there after a restart.
   */
  private async executeMissed(missed: readonly CmdMessage[], progress: CommandProgress): Promise<void> {
    const { services, im } = this.context;
    const { signal } = services.currentUser.session;
    // Load the people from all commands with one request, instead of one request per command.
    await im.users.load(missed.map(({ param }) => readStringFromJson(param ?? {}, 'imUid')));
    for (const command of missed) {
      if (signal.aborted) return;
      await this.execute(CmdType[command.cmd], command.param ?? {});
      await progress.save(command);
    }
  }

  /**
   * Executes a command. If the command fails, reports the error, so that the following commands are still
   * executed.
   */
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

/** Stored as the command version if the phone has synced, but the server hasn't sent any commands yet. */
const NO_COMMANDS_YET = -1;

/** Stores which of an account's commands this phone has already executed or skipped. */
export class CommandProgress {
  private readonly store: Services['store'];
  private readonly key: `${number}_sync_cmd_version`;

  constructor({ store, currentUser }: Services) {
    this.store = store;
    this.key = currentUser.userKey('_sync_cmd_version');
  }

  get isNewPhone(): boolean {
    return this.store.getInt(this.key) === 0;
  }

  /** The version of the last command that was executed or skipped, or 0 if there was none. */
  get version(): number {
    return Math.max(this.store.getInt(this.key), 0);
  }

  async save({ version }: CmdMessage): Promise<void> {
    await this.store.setInt(this.key, version);
  }

  async markUpToDate(): Promise<void> {
    await this.store.setInt(this.key, NO_COMMANDS_YET);
  }
}
