import { randomUUID } from 'node:crypto';
import type { JsonObject } from '@bufbuild/protobuf';
import { systemAccounts } from '@/api/client/systemAccounts';
import { ChannelType, CmdType } from '@/api/schema/gen/im/v1/im_pb';
import { MessageFlag, PacketType, type RecvPacket } from '@/im/client/wire/packets';
import { CmdContent } from '@/im/contents';
import { type Clock, SECOND } from '../clock';
import type { Collection, Store } from '../storage/store';
import type { Devices } from './devices';

/**
 * Commands that aren't stored for offline devices, because they would be outdated or would repeat what the
 * next sync returns.
 */
const LIVE_ONLY = new Set([
  CmdType.SyncCmd,
  CmdType.Block,
  CmdType.NewUser,
  CmdType.NewClub,
  CmdType.UnreadClear,
]);

interface StoredCommand {
  uid: string;
  cmd: CmdType;
  param: JsonObject;
  /**
   * Increases with every command, across all users. A phone stores only the latest version, even if several
   * accounts use the phone.
   */
  version: number;
}

/**
 * Commands notify a user's devices of changes. Offline devices get them when they reconnect. Most commands
 * are idempotent, but `NewVisitor` increases a counter on the device. So connected devices don't receive
 * `NewVisitor` directly. They are told to fetch the stored commands that they haven't executed yet.
 */
export class Commands {
  private readonly stored: Collection<StoredCommand>;
  private readonly byUser;

  constructor(
    private readonly store: Store,
    private readonly devices: Devices,
    private readonly now: Clock,
  ) {
    this.stored = store.collection('im_commands');
    this.byUser = this.stored.indexBy((command) => command.uid);
  }

  send(uid: string, cmd: CmdType, param: JsonObject = {}): void {
    const time = Math.floor(this.now() / SECOND);
    const packet =
      cmd === CmdType.NewVisitor
        ? commandPacket(uid, time, CmdType.SyncCmd, {})
        : commandPacket(uid, time, cmd, param);
    for (const device of this.devices.of(uid)) device.deliver(packet);
    if (!LIVE_ONLY.has(cmd)) this.storeCommand(uid, cmd, param);
  }

  /**
   * Call this when the user has seen the list of visitors. Devices then stop counting the earlier visitors.
   */
  deleteVisitorCommands(uid: string): void {
    for (const command of this.byUser.of(uid))
      if (command.cmd === CmdType.NewVisitor) this.stored.delete(keyOf(command));
  }

  /** Returns the user's commands that are newer than this version, oldest first. */
  since(uid: string, version: number, limit: number): StoredCommand[] {
    const missed = this.byUser.of(uid).filter((command) => command.version > version);
    return missed.sort((a, b) => a.version - b.version).slice(0, limit);
  }

  has(uid: string): boolean {
    return this.byUser.count(uid) > 0;
  }

  private storeCommand(uid: string, cmd: CmdType, param: JsonObject): void {
    const command = { uid, cmd, param, version: this.store.nextNumber('im_command') };
    // A repeated command moves to the end of the list.
    this.stored.delete(keyOf(command));
    this.stored.put(keyOf(command), command);
  }
}

/**
 * A command replaces an earlier command with the same key. Each `NewVisitor` command gets its own key,
 * because devices count these commands.
 */
const keyOf = ({ uid, cmd, param, version }: StoredCommand): string =>
  `${uid} ${cmd} ${cmd === CmdType.NewVisitor ? version : JSON.stringify(param)}`;

function commandPacket(uid: string, messageTime: number, cmd: CmdType, param: JsonObject): RecvPacket {
  return {
    type: PacketType.recv,
    flags: MessageFlag.noPersist,
    setting: 0,
    msgKey: '',
    fromUID: systemAccounts.admin,
    channelId: uid,
    channelType: ChannelType.ChannelTypePerson,
    expire: 0,
    clientMsgNo: randomUUID(),
    messageId: '0',
    messageSeq: 0,
    messageTime,
    topic: '',
    payload: JSON.stringify({ cmd: CmdType[cmd], param, type: CmdContent.type }),
  };
}
